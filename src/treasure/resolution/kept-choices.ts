import { createContext } from 'react'
import type { ResolutionChoices } from './use-resolution.ts'

export function choicesKeeper() {
  let last: ResolutionChoices | undefined
  return {
    last: () => last,
    keep(choices: ResolutionChoices) {
      last = choices
    },
  }
}

/**
 * What the DM has chosen in the inbox so far. With the party's first claim, the panel moves up among the requests: if it
 * began anew there, the same button would give the goods to somebody else.
 */
export const KeptChoicesContext = createContext<ReturnType<typeof choicesKeeper> | undefined>(undefined)
