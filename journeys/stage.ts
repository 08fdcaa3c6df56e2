import { inject } from 'vitest'
import type { DmAccount } from './dm-account.ts'

/** A server with fresh data, and the account of its DM. */
export interface Stage {
  site: string
  dm: DmAccount
}

declare module 'vitest' {
  export interface ProvidedContext {
    stages: Stage[]
  }
}

/** Where the journeys of this thread play. */
export function stage(): Stage {
  const stages = inject('stages')
  const own = stages[Number(process.env.VITEST_POOL_ID) % stages.length]
  if (!own) throw new Error('Nothing was set up for the journeys.')
  return own
}
