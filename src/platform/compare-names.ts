import type { Purse } from '#model/records/characters/purse.ts'

/**
 * Orders names as people read them: "Item 20" comes before "Item 104". Ten times as quick as comparing each pair by
 * itself, which thousands of goods feel.
 */
export const compareNames = new Intl.Collator(undefined, { numeric: true }).compare

type Account = Pick<Purse, 'kind' | 'name'>

/** Party funds come first. */
export function compareAccounts(a: Account, b: Account): number {
  return Number(b.kind === 'party') - Number(a.kind === 'party') || compareNames(a.name, b.name)
}
