import { isRecord } from '../../base/is-record.ts'
import { changeMembers } from '../../base/settled.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { type IdentityIndex, type IdentityIndexEntry, unidentifiedIndex } from './identity-index.ts'
import { isUnidentified, toldHolding } from './told-holding.ts'

type Fields = Record<string, unknown>

/**
 * Any value without the truth about unidentified items: wherever it tells of one, it tells what players know. What needs
 * no change is the very same object.
 */
export function redactUnidentified<T>(value: T, index: IdentityIndex): T {
  const covered = isRecord(value) ? (coveredFields(value, index) as T) : value
  return changeMembers(covered, (member) => redactUnidentified(member, index))
}

function coveredFields(value: Fields, index: IdentityIndex): Fields {
  if ('unitCopper' in value && 'name' in value && isUnidentified(value)) return toldHolding(value as Holding)
  const { id } = value
  const holdingId = value['holdingId'] ?? lootOf(value)
  const entry =
    (typeof holdingId === 'string' ? index.get(holdingId) : undefined) ??
    ('unitCopper' in value && typeof id === 'string' ? index.get(id) : undefined)
  return entry ? withoutTruth(value, entry) : value
}

/** The item that a line of the ledger tells of: it may have been marked only after it was handed out. */
const lootOf = ({ award, loot }: Fields) =>
  (award as LedgerLine['award'])?.holdingId ?? (loot as LedgerLine['loot'])?.holdingId

function withoutTruth(value: Fields, { trueName, trueNotes, trueCopper, shown }: IdentityIndexEntry): Fields {
  const changes: Fields = {}
  if (value['name'] === trueName) changes['name'] = shown.name
  if (typeof value['summary'] === 'string') changes['summary'] = value['summary'].replaceAll(trueName, shown.name)
  if (value['notes'] === trueNotes) changes['notes'] = shown.notes
  if (value['notesBefore'] === trueNotes) changes['notesBefore'] = shown.notes
  if (value['unitCopper'] === trueCopper) changes['unitCopper'] = shown.unitCopper
  return Object.entries(changes).some(([key, shownField]) => value[key] !== shownField)
    ? { ...value, ...changes }
    : value
}

export function redactForTable<T>(table: Pick<CampaignTable, 'holdings' | 'journal'>, value: T): T {
  return redactUnidentified(value, unidentifiedIndex(table))
}
