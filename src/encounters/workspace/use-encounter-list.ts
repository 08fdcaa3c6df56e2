import { useCallback, useEffect, useMemo, useState } from 'react'
import type { EncounterRequests } from '#contract/encounters/encounter-requests.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { failureText } from '#ledger/run.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { verifiedAccountId } from '#storage/state/verified-account.ts'

type Kept = EncounterRequests['encounters']['answer']

const none: Kept = { campaigns: [], encounters: [] }

/** All encounters that can be opened here: the device's, the account's and those of the campaigns that it runs. */
export function useEncounterList(allowsDevice: boolean) {
  const { joined } = useRoomLink()
  const [device, setDevice] = useState<Kept>()
  const [online, setOnline] = useState<Kept>()
  const [isOffline, setOffline] = useState(false)
  const [error, setError] = useState('')
  const [readings, setReadings] = useState(0)
  const reload = useCallback(() => setReadings((count) => count + 1), [])
  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    const onDevice = allowsDevice ? encounterRequest('encounters', { code: 'device' }) : Promise.resolve(none)
    onDevice.then(
      (answer) => {
        if (signal.aborted) return
        setDevice(answer)
        setError('')
      },
      (failure: unknown) => signal.aborted || setError(failureText(failure, 'Unable to complete request.')),
    )
    const asked = verifiedAccountId() ? encounterRequest('encounters', {}, signal) : Promise.resolve(none)
    asked.then(
      (answer) => {
        if (signal.aborted) return
        setOnline(answer)
        setOffline(false)
      },
      () => signal.aborted || setOffline(true),
    )
    return () => reading.abort()
  }, [readings, allowsDevice])
  useEffect(() => subscribeWorkspaceEvents(({ kind }) => kind === 'data' && reload()), [reload])
  // In a shared campaign, its own encounters say which one opens first.
  const isReady = device !== undefined && ((!joined && allowsDevice) || online !== undefined || isOffline)
  const list = useMemo(
    () =>
      isReady
        ? {
            campaigns: [...device.campaigns, ...(online ?? none).campaigns],
            encounters: [...device.encounters, ...(online ?? none).encounters],
          }
        : undefined,
    [isReady, device, online],
  )
  return { list, isOffline, error, reload }
}
