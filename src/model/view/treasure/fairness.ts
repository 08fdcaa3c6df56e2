import { unfrozen } from '../../base/frozen.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { FairnessExtension } from '../../records/treasure/fairness-extension.ts'
import { controlsPartyCharacter } from '../../rules/party/companion-funds.ts'
import { type PartyMember, tallyLoot } from '../../rules/treasure/fairness/loot-tally.ts'
import { isPartyPlayerCharacter } from '../../rules/treasure/party-characters.ts'
import { ownPurses, seat, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/** The party's characters, for those who travel with it: they see what each has received. */
export const fellows = viewPart(
  (viewing) => [setting(viewing), seat(viewing)],
  (table, actor): PartyMember[] =>
    controlsPartyCharacter(table, actor)
      ? table.purses.filter((purse) => isPartyPlayerCharacter(table, purse)).map(({ id, name }) => ({ id, name }))
      : [],
)

/** Whose copy of a campaign it is. */
export interface FairnessReader {
  own: ReadonlySet<string>
  fellows: readonly PartyMember[]
}

/** What a player's copy lacks to count the party's loot. `stored` is what the table has of it, being such a copy itself. */
export function fairnessFor(
  table: CampaignTable,
  reader: FairnessReader,
  stored?: FairnessExtension,
): FairnessExtension {
  const tally = tallyLoot(table, stored)
  const party = reader.fellows.filter(({ id }) => tally.party.some((member) => member.id === id))
  const others = new Set(party.map(({ id }) => id).filter((id) => !reader.own.has(id)))
  const counted = new Set(tally.counted.filter(({ purseId }) => others.has(purseId)).map(({ lineId }) => lineId))
  const all = [...table.ledger, ...(stored?.lines ?? [])]
  const isReversal = ({ transactionType, reversalOf = '' }: LedgerLine) =>
    transactionType === 'void' && counted.has(reversalOf)
  const lines = all.filter((line) => counted.has(line.id) || isReversal(line))
  const splits = new Set(
    [...all.filter(({ purseId }) => reader.own.has(purseId)), ...lines].map(({ split }) => split?.id),
  )
  const sources = Array.from(tally.sources).filter(([id]) => splits.has(id))
  return { v: 1, party, lines, sources: Object.fromEntries(sources) }
}

/** The lines by which loot may have come. Most purchases leave this list, and what follows from it, as it is. */
const lootLines = viewPart(
  ({ table }) => [table.ledger],
  (ledger) =>
    unfrozen(ledger).filter(
      ({ award, loot, split, reversalOf, summary }) =>
        award ?? loot ?? split ?? reversalOf ?? summary.startsWith('Encounter loot: '),
    ),
)

const splitEvents = viewPart(
  ({ table }) => [table.journal.events],
  (events) => unfrozen(events).filter(({ split }) => split),
)

export const shownFairness = viewPart(
  (viewing) => [
    setting(viewing),
    lootLines(viewing),
    splitEvents(viewing),
    viewing.table.journal.fairness,
    ownPurses(viewing),
    fellows(viewing),
  ],
  (table, ledger, events, stored, own, known) => {
    const extension = fairnessFor(
      { ...table, ledger, journal: { ...table.journal, events } },
      { own, fellows: known },
      stored,
    )
    return extension.lines.length + Object.keys(extension.sources).length > 0 ? extension : undefined
  },
)
