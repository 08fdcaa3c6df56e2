/*
 * Makes random commands about factions and their favors out of what a table holds at the moment.
 * Revisions and costs are copied from the current records, so that a command speaks of the state
 * it was made from. Where a draw finds nothing, the fields stay undefined and the command goes out
 * all the same. The factions saved here get ids with a prefix of their own, by which the maker for
 * visibility knows them again.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { FavorMarketEntry } from '../../records/factions/favor-market.ts'
import { blankFaction } from '../../rules/factions/blank-faction.ts'
import type { Chance } from './chance.ts'
import type { CommandMaker } from './command-maker.ts'
import { someCharacters } from './some-characters.ts'

const someFaction = ({ journal }: CampaignTable, chance: Chance) => chance.pick(journal.factions ?? [])

/**
 * The delta leans towards gains and is never zero. With 200 for most, a draw of 0 gives -50, a
 * draw of 199 gives 149, and a draw of 50 gives 0, which turns into 1.
 */
const someChanges = ({ purses }: CampaignTable, most: number, chance: Chance) =>
  someCharacters(purses, 2, chance).map((characterId) => ({ characterId, delta: chance.below(most) - most / 4 || 1 }))

/** What somebody would ask a faction for now. A secret is left alone: whoever buys it may read it. */
const someWish = (table: CampaignTable, chance: Chance) => {
  // The entry comes from the market of the same faction, and its cost goes along as it stands now.
  const faction = someFaction(table, chance)
  const entry = chance.pick((faction?.favorMarket ?? []).filter(({ kind }) => kind !== 'secret'))
  const characterId = someCharacters(table.purses, 1, chance)[0]
  return { factionId: faction?.id, entryId: entry?.id, characterId, cost: entry?.cost }
}

/** Factions come and go, think better or worse of the party, and do it favors. */
export const randomFactionCommands = [
  (table, chance) => {
    // Two times in three a faction that exists is saved over, with its own revision. Otherwise, or
    // when there is none yet, a new id goes with a null revision.
    const known = chance.below(3) ? someFaction(table, chance) : undefined
    const faction = { ...blankFaction(), name: `League ${chance.below(9)}` }
    return {
      kind: 'faction-save',
      factionId: known?.id ?? `league-${chance.below(1_000_000)}`,
      revision: known?.revision ?? null,
      faction,
    }
  },
  (table, chance) => {
    // Spreading a missing faction gives an empty object, so taking it apart doesn't throw when the
    // campaign has none.
    const { id: factionId = '', revision } = { ...someFaction(table, chance) }
    // Only those made here are revealed: others may be secret.
    const hidden = !factionId.startsWith('league-') || chance.below(3) === 0
    return { kind: 'faction-visibility', factionId, revision, hidden }
  },
  (table, chance) => {
    const { id: factionId, revision } = { ...someFaction(table, chance) }
    return { kind: 'faction-delete', factionId, revision, deleted: chance.below(4) === 0 }
  },
  (table, chance) => {
    const characters = someChanges(table, 200, chance)
    return { kind: 'faction-renown', factionId: someFaction(table, chance)?.id, characters, reason: 'A deed' }
  },
  (table, chance) => {
    const characters = someChanges(table, 20, chance)
    return { kind: 'faction-favor-grant', factionId: someFaction(table, chance)?.id, characters, reason: 'A debt' }
  },
  (table, chance) => {
    const { id: factionId, revision, favorMarket = [] } = { ...someFaction(table, chance) }
    // An id is made up only while the market is empty; otherwise the entry takes the place of one
    // that is there. One time in six null is sent instead of the entry.
    const entry: FavorMarketEntry = {
      id: chance.pick(favorMarket)?.id ?? `favor-${chance.below(99)}`,
      name: 'Safe house',
      description: '',
      kind: 'service',
      cost: chance.below(9),
      available: chance.below(5) > 0,
      hidden: chance.below(5) === 0,
    }
    return { kind: 'favor-entry', factionId, revision, entryId: entry.id, entry: chance.below(6) ? entry : null }
  },
  (table, chance) => ({ kind: 'favor-request', ...someWish(table, chance), note: 'Please' }),
  (table, chance) => ({ kind: 'favor-purchase', ...someWish(table, chance) }),
  ...(['favor-withdraw', 'favor-decision'] as const).map((kind): CommandMaker<typeof kind> => ({ journal }, chance) => {
    // Each pending request is paired with the faction that it was made to, because the command
    // needs both ids and they must belong together.
    const waiting = (journal.factions ?? []).flatMap(({ id: factionId, favorRequests = [] }) =>
      favorRequests.flatMap(({ id, status }) => (status === 'pending' ? { factionId, requestId: id } : [])),
    )
    const decision = kind === 'favor-decision' ? { approve: chance.below(3) > 0 } : {}
    // Half the time, and whenever nothing is waiting, the ids are left out: spreading 0 or
    // undefined adds no fields.
    return { kind, ...(chance.below(2) && chance.pick(waiting)), ...decision }
  }),
] as const satisfies readonly CommandMaker[]
