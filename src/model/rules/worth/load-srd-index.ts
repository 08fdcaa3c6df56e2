import { buildSrdIndex, type SrdItemIndex } from './srd-index.ts'

let loading: Promise<SrdItemIndex> | undefined

/** Reads the price list once, when the first sheet needs it. After a failure the next one asks again. */
export function loadSrdIndex(): Promise<SrdItemIndex> {
  loading ??= import('./srd-items.ts').then(
    ({ srdItems }) => buildSrdIndex(srdItems),
    (cause: unknown) => {
      loading = undefined
      throw cause
    },
  )
  return loading
}
