import { useCallback, useEffect, useMemo, useState } from 'react'
import { encounterIdIn } from '#contract/encounters/encounter-id.ts'
import type { EncounterRequests, EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { failureText } from '#ledger/run.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { settled } from '#model/base/settled.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { listEncounterDrafts } from '#storage/ops/encounter-drafts.ts'
import { verifiedAccountId } from '#storage/state/verified-account.ts'

type Kept = EncounterRequests['encounters']['answer']

const none: Kept = { campaigns: [], encounters: [] }

/** Other devices tell nothing of what they change. */
const interval = 10_000

const ofAccount = createSharedPoller(async () => (verifiedAccountId() ? encounterRequest('encounters', {}) : none))

/** All encounters that can be opened here: the device's, the account's and those of the campaigns that it runs. */
export function useEncounterList(allowsDevice: boolean) {
  const { joined } = useRoomLink()
  const [device, setDevice] = useState<Kept & { changedIds: readonly string[] }>()
  const [online, setOnline] = useState<Kept>()
  const [isOffline, setOffline] = useState(false)
  const [error, setError] = useState('')
  const [readings, setReadings] = useState(0)
  const reload = useCallback(() => {
    setReadings((count) => count + 1)
    ofAccount.refresh('')
  }, [])
  useEffect(() => {
    let isWanted = true
    const onDevice = allowsDevice ? encounterRequest('encounters', { code: 'device' }) : Promise.resolve(none)
    Promise.all([onDevice, listEncounterDrafts()]).then(
      ([answer, changedIds]) => {
        if (!isWanted) return
        setDevice({ ...answer, changedIds })
        setError('')
      },
      (failure: unknown) => isWanted && setError(failureText(failure, 'Unable to complete request.')),
    )
    return () => {
      isWanted = false
    }
    // With the end of a room, its encounters are the device's own.
  }, [readings, allowsDevice, joined])
  useEffect(
    () =>
      ofAccount.subscribe('', {
        intervalMs: interval,
        onResult(answer) {
          setOnline((now) => settled(answer, now))
          setOffline(false)
        },
        onError: () => setOffline(true),
      }),
    [],
  )
  useEffect(() => subscribeWorkspaceEvents(({ kind }) => kind === 'data' && reload()), [reload])
  // In a shared campaign, its own encounters say which one opens first.
  const isReady = device !== undefined && ((!joined && allowsDevice) || online !== undefined || isOffline)
  const list = useMemo(
    () =>
      isReady
        ? {
            campaigns: [...device.campaigns, ...(online ?? none).campaigns],
            encounters: [...device.encounters, ...(online ?? none).encounters],
            changedIds: device.changedIds,
          }
        : undefined,
    [isReady, device, online],
  )
  return { list, isOffline, error, reload }
}

/** The device's encounters that aren't done and that nobody brought into its shared campaign yet. */
export function useEncountersLeft(list: Kept | undefined, roomCode = ''): readonly EncounterSummary[] {
  const [left, setLeft] = useState<readonly EncounterSummary[]>([])
  useEffect(() => {
    let isWanted = true
    const inRoom = new Set(list?.encounters.flatMap(({ id, code }) => (code === roomCode ? [id] : [])))
    const sought = (list?.encounters ?? []).filter(({ code, status }) => code === 'device' && status !== 'awarded')
    const find = async (row: EncounterSummary) => {
      const id = broughtInId(row.id)
      return inRoom.has(id) || inRoom.has(await encounterIdIn(roomCode, id)) ? [] : [row]
    }
    void Promise.all(sought.map(find)).then((found) => isWanted && setLeft(found.flat()))
    return () => {
      isWanted = false
    }
  }, [list, roomCode])
  return left
}

/** Always the same: brought in again, an encounter is the one that is there already. */
export const broughtInId = (deviceId: string) => deviceId.replace('local-', '')
