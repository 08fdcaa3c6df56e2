import { useEffect, useState } from 'react'
import { nativeApiOrigin } from '#platform/app-origins.ts'
import { whileWanted } from '#platform/while-wanted.ts'

/** Which sources the hosted application was built from. */
interface ReleaseIdentity {
  commit: string
  /** The number of the run that built it. */
  runId: string | undefined
}

export function parseReleaseIdentity(value: unknown): ReleaseIdentity | undefined {
  const { commit, runId } = (value ?? {}) as Partial<Record<keyof ReleaseIdentity, unknown>>
  if (typeof commit !== 'string' || !/^[0-9a-f]{40}$/.test(commit)) return undefined
  return { commit, runId: typeof runId === 'string' && /^[1-9]\d*$/.test(runId) ? runId : undefined }
}

let loading: Promise<ReleaseIdentity> | undefined

/** Asks once for the whole page, and again after a failure. */
export function loadReleaseIdentity(force = false): Promise<ReleaseIdentity> {
  if (loading && !force) return loading
  const current = read()
  loading = current
  current.catch(() => {
    if (loading === current) loading = undefined
  })
  return current
}

async function read(): Promise<ReleaseIdentity> {
  const response = await fetch(`${nativeApiOrigin}/assets/release-identity.json`, {
    cache: 'no-store',
    credentials: 'omit',
  })
  const identity = response.ok ? parseReleaseIdentity(await response.json()) : undefined
  if (!identity) throw new Error('Release information unavailable')
  return identity
}

export type ReleaseIdentityState =
  | { status: 'loading' }
  | { status: 'ready'; identity: ReleaseIdentity }
  | { status: 'failed' }

export function useReleaseIdentity(): { state: ReleaseIdentityState; retry: () => void } {
  const [tries, setTries] = useState(0)
  const [state, setState] = useState<ReleaseIdentityState>({ status: 'loading' })
  useEffect(
    () =>
      whileWanted(
        () => loadReleaseIdentity(tries > 0),
        (identity) => setState({ status: 'ready', identity }),
        () => setState({ status: 'failed' }),
      ),
    [tries],
  )
  const retry = () => {
    setState({ status: 'loading' })
    setTries((count) => count + 1)
  }
  return { state, retry }
}
