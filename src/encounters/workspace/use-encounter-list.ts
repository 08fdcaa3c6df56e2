import { useCallback, useEffect, useState } from 'react'
import type { EncounterRequests } from '#contract/encounters/encounter-requests.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { failureText } from '#ledger/run.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'

/** All encounters that can be opened here; undefined until the first answer. */
export function useEncounterList() {
  const [list, setList] = useState<EncounterRequests['encounters']['answer']>()
  const [error, setError] = useState('')
  const [readings, setReadings] = useState(0)
  const reload = useCallback(() => setReadings((count) => count + 1), [])
  useEffect(() => {
    let isWanted = true
    encounterRequest('encounters', { code: 'device' }).then(
      (answer) => {
        if (!isWanted) return
        setList(answer)
        setError('')
      },
      (failure: unknown) => isWanted && setError(failureText(failure, 'Unable to complete request.')),
    )
    return () => {
      isWanted = false
    }
  }, [readings])
  useEffect(() => subscribeWorkspaceEvents(({ kind }) => kind === 'data' && reload()), [reload])
  return { list, error, reload }
}
