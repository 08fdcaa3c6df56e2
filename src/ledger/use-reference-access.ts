import { useEffect, useState, useSyncExternalStore } from 'react'
import { type ReferencePolicy, referencePolicyOrDefault } from '#model/records/library/reference-policy.ts'
import {
  checkReferenceAccess,
  type ReferenceAccess,
  type ReferenceSection,
} from '#model/rules/library/reference-access.ts'
import { getRoomState, subscribeRoomState } from '#rooms/room-state-store.ts'
import { hasActiveDeviceEncounter } from '#storage/db/encounter-records.ts'
import { subscribeCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { subscribeEncounterChanges } from './encounters/encounter-request.ts'
import { useLedgerState, useLedgerValue, useSeat } from './use-ledger.ts'

/** Whether this seat may look things up in the open rules now; without a section, whether anything. */
export function useReferenceAccess(): {
  /** Whether it is known yet. */
  ready: boolean
  /** An encounter is being fought. */
  active: boolean
  policy: ReferencePolicy
  access: (section?: ReferenceSection) => ReferenceAccess
} {
  const { role } = useSeat()
  const isOpen = useLedgerState().ready
  const policy = referencePolicyOrDefault(useLedgerValue((table) => table.journal.referenceAccess))
  const inRoom = useSyncExternalStore(subscribeRoomState, () => getRoomState().joined)
  const roomFight = useSyncExternalStore(subscribeRoomState, () => getRoomState().encounterActive)
  const deviceFight = useDeviceFight(isOpen && !inRoom)
  const fight = inRoom ? roomFight : deviceFight
  const ready = isOpen && fight !== undefined
  const active = fight === true
  return {
    ready,
    active,
    policy,
    access: (section) =>
      ready
        ? checkReferenceAccess(role, policy, active, section)
        : { allowed: false, reason: 'Checking reference access…' },
  }
}

/** Whether one of this device's encounters is being fought; undefined until that is known of the open campaign. */
function useDeviceFight(isAsked: boolean): boolean | undefined {
  const campaign = useSyncExternalStore(subscribeCampaignRegistry, getActiveCampaignId)
  const [answer, setAnswer] = useState<{ campaign: string; isFighting: boolean }>()
  useEffect(() => {
    if (!isAsked) return
    let newest = 0
    async function ask() {
      const question = (newest += 1)
      // Whoever can't be sure doesn't open a book in the middle of a fight.
      const isFighting = await hasActiveDeviceEncounter().catch(() => true)
      if (question === newest) setAnswer({ campaign, isFighting })
    }
    void ask()
    const stops = [
      subscribeEncounterChanges(() => void ask()),
      subscribeWorkspaceEvents(({ kind }) => {
        if (kind === 'data') void ask()
      }),
    ]
    return () => {
      newest = -1
      for (const stop of stops) stop()
    }
  }, [isAsked, campaign])
  return answer?.campaign === campaign ? answer.isFighting : undefined
}
