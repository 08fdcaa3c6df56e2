import { createStore, type Store } from '#platform/store.ts'
import type { PaneSide } from '../panes/pane-side.ts'

const queries: Record<PaneSide, Store<string | undefined>> = {
  primary: createStore<string | undefined>(undefined),
  secondary: createStore<string | undefined>(undefined),
}

/** What is being typed into the library's search: what is found follows every letter, the address every pause. */
export function typedQuery(side: PaneSide | undefined): Store<string | undefined> {
  return queries[side ?? 'primary']
}
