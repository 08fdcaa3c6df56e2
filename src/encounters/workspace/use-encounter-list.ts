/*
 * Merges two sources of encounters into one list: a reading of the device with its drafts, and a
 * shared poll of the account every ten seconds. The device is read again when a workspace event
 * reports changed data or when a room is joined or left. The merged list stays undefined until
 * enough has answered, so callers can tell loading from empty. A second hook takes such a list and
 * matches the device's encounters with those of a room, which shows what has still to be brought
 * in.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'
import { encounterIdIn, givenEncounterId } from '#contract/encounters/encounter-id.ts'
import type { EncounterRequests, EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { failureText } from '#platform/failure-text.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { settled } from '#model/base/settled.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { listEncounterDrafts } from '#storage/ops/encounter-drafts.ts'
import { verifiedAccountId } from '#storage/device/whose.ts'

type Kept = EncounterRequests['encounters']['answer']

const none: Kept = { campaigns: [], encounters: [] }

/** Other devices tell nothing of what they change. */
const interval = 10_000

/**
 * Without a verified account no request is made, and the empty lists count as the answer.
 */
const ofAccount = createSharedPoller<Kept>(
  async () => (verifiedAccountId() ? encounterRequest('encounters', {}) : none),
  async () => (await import('#rooms/client/room-encounters.ts')).heldList(),
)

/** All encounters that can be opened here: the device's, the account's and those of the campaigns that it runs. */
export function useEncounterList(allowsDevice: boolean) {
  const { joined } = useRoomLink()
  const [device, setDevice] = useState<Kept & { changedIds: readonly string[] }>()
  const [online, setOnline] = useState<Kept>()
  const [isOffline, setOffline] = useState(false)
  const [error, setError] = useState('')
  const [readings, setReadings] = useState(0)
  // The counter's value means nothing. Changing it reruns the reading effect, and the updater form
  // lets the callback keep its identity.
  const reload = useCallback(() => setReadings((count) => count + 1), [])
  useEffect(() => {
    ofAccount.refresh('')
    const onDevice = allowsDevice ? encounterRequest('encounters', { code: 'device' }) : Promise.resolve(none)
    // One failure rejects the pair, so the answer and the changed ids are replaced together or not
    // at all. An earlier list stays beside the error.
    return whileWanted(
      () => Promise.all([onDevice, listEncounterDrafts()]),
      ([answer, changedIds]) => {
        setDevice({ ...answer, changedIds })
        setError('')
      },
      (failure) => setError(failureText(failure)),
    )
    // With a room, the campaign's encounters go there, and with its end they are the device's own.
  }, [readings, allowsDevice, joined])
  useEffect(
    () =>
      ofAccount.subscribe('', {
        intervalMs: interval,
        onResult(answer) {
          setOnline((now) => settled(answer, now))
          setOffline(answer.isOffline ?? false)
        },
        // Rows from an earlier answer stay. Being offline also counts as an answer below, so the
        // device's encounters needn't wait for the account.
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

interface BroughtIn {
  /** The device's encounters that aren't done and that its shared campaign doesn't have. */
  left: readonly EncounterSummary[]
  /** What the others are called there. */
  ids: ReadonlyMap<string, string>
}

export function useBroughtIn(list: Kept | undefined, roomCode = ''): BroughtIn {
  const [broughtIn, setBroughtIn] = useState<BroughtIn>({ left: [], ids: new Map() })
  useEffect(() => {
    const inRoom = new Set(list?.encounters.flatMap(({ id, code }) => (code === roomCode ? [id] : [])))
    const own = (list?.encounters ?? []).filter(({ code }) => code === 'device')
    const find = async ({ id }: EncounterSummary) => {
      const given = givenEncounterId(id)
      // The given id is tried before the derived one, and undefined means that the room has
      // neither.
      return [id, [given, await encounterIdIn(roomCode, given)].find((each) => inRoom.has(each))] as const
    }
    const show = (found: Awaited<ReturnType<typeof find>>[]) => {
      const ids = new Map(found.flatMap(([id, there]) => (there === undefined ? [] : [[id, there] as const])))
      // An awarded encounter is never left over, but if the room has it, it still gets its entry
      // in the ids.
      setBroughtIn({ left: own.filter(({ id, status }) => status !== 'awarded' && !ids.has(id)), ids })
    }
    return whileWanted(() => Promise.all(own.map(find)), show)
  }, [list, roomCode])
  return broughtIn
}
