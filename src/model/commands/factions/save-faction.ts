/*
 * Adds and edits factions, hides or reveals them, and deletes or restores them, by changing the
 * campaign draft. A save merges what was sent with what is stored, checks the result against the
 * campaign's shops and locations, rebuilds the record and then measures the whole list. Visibility
 * and deletion each set one flag through mark and leave the rest of the faction alone, apart from
 * raising its revision.
 */
import { must, parseOrRefuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { utf8Length } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { type Faction, factionId, factionSchema, mostFactions } from '../../records/factions/faction.ts'
import { allDistinct } from '../../records/fields.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { writeNews } from '../write-news.ts'
import { changedElsewhere, decidedOn, expectFaction, factionOf, onlyDm, withEdited } from './draft-faction.ts'

/** All factions together, as text: they travel whole to every device. */
const mostBytes = 400_000

/**
 * The part of a faction that a save may send. The object is strict, so a save carrying standing,
 * hidden or favorMarket is rejected.
 */
const factionInput = z.strictObject({
  ...factionSchema.pick({
    name: true,
    description: true,
    note: true,
    tiers: true,
    favorRatePercent: true,
    controls: true,
    priceByTier: true,
    shopPriceByTier: true,
  }).shape,
})

type FactionInput = z.infer<typeof factionInput>

const revision = z.int().min(0)
const seenRecord = factionSchema.optional()

/** Adds a faction, which players don't know of yet, or changes one. */
export const factionSave = defineCommand({
  kind: 'faction-save',
  onlyDm,
  schema: z.strictObject({ factionId, revision: revision.nullable(), seenRecord, faction: factionInput }),
  describe: ({ revision: seen, faction }) => `${seen === null ? 'Add' : 'Edit'} faction: ${faction.name}`,
  // Whatever else was changed in it meanwhile stays.
  ...decidedOn(() => null),
  run(context, { factionId: id, revision: seen, seenRecord: shown, faction: sent }) {
    const factions = (context.draft.journal.factions ??= [])
    const known = factionOf(context, id)
    // The merge takes three versions: as the sender saw it, as sent, and as stored now. The first
    // and last are cut down to the same fields as the sent one so that they can be compared.
    const fields = withEdited(shown && fieldsOf(shown), storedFields(sent), known && fieldsOf(known.stored))
    // The merged fields are checked and not the sent ones, since one device may have dropped a
    // tier for which another has just set a price.
    checkFactionInput(context.before, fields)
    if (seen === null) {
      must(!known, 'This faction already exists. Refresh before adding it again.')
      must(factions.length < mostFactions, 'A campaign keeps at most 100 factions, deleted ones included.')
      factions.push(parseOrRefuse(factionSchema, { id, ...fields, hidden: true, standing: {}, revision: 0 }))
    } else {
      must(known, changedElsewhere)
      must(!known.stored.deleted, 'Restore this faction before editing it.')
      // A save doesn't carry these, and the record is built anew, so what isn't copied here is
      // lost. A further field kept outside factionInput has to be copied too.
      const { hidden, standing, favorMarket, favorRequests } = known.stored
      const kept = { standing, ...(hidden && { hidden }), ...(favorMarket && { favorMarket }) }
      const next = {
        id,
        ...fields,
        ...kept,
        ...(favorRequests && { favorRequests }),
        revision: known.stored.revision + 1,
      }
      // The indexOf call relies on known.faction being the very object in the draft list;
      // replacing it there keeps the order.
      factions[factions.indexOf(known.faction)] = parseOrRefuse(factionSchema, next)
    }
    assertRoom(context.before.journal.factions ?? [], factions)
    context.writeEvent({
      dmOnly: true,
      summary: `${seen === null ? 'Faction added (hidden from players)' : 'Faction edited'}: ${fields.name}`,
    })
  },
})

/**
 * The strict schema would fail on a stored faction's ID and standing, so strip makes it drop such
 * fields instead.
 */
const fieldsOf = (faction: Faction): FactionInput => factionInput.strip().parse(faction)

/** Whether players know of a faction. */
export const factionVisibility = defineCommand({
  kind: 'faction-visibility',
  onlyDm,
  schema: z.strictObject({ factionId, revision, seenRecord, hidden: z.boolean() }),
  describe: ({ hidden, factionId: id }) => `${hidden ? 'Hide' : 'Reveal'} faction · ${id}`,
  ...decidedOn(({ hidden = false }) => hidden),
  run(context, { factionId: id, hidden }) {
    const { faction, stored } = expectFaction(context, id)
    must(!stored.deleted, 'Restore this faction first.')
    return mark(context, faction, 'hidden', hidden, hidden ? 'hidden from players' : 'revealed to players')
  },
})

/** A deleted faction stays as history, and can come back. */
export const factionDelete = defineCommand({
  kind: 'faction-delete',
  onlyDm,
  schema: z.strictObject({ factionId, revision, seenRecord, deleted: z.boolean() }),
  describe: ({ deleted, factionId: id }) => `${deleted ? 'Delete' : 'Restore'} faction · ${id}`,
  ...decidedOn(({ deleted = false }) => deleted),
  run(context, { factionId: id, deleted }) {
    const { faction, stored } = expectFaction(context, id)
    // News goes out when a faction that players know is really being deleted; repeating the
    // deletion writes none. The requests stay pending, so they can still be decided after a
    // restore.
    if (deleted && !stored.deleted && !stored.hidden)
      for (const { status, characterId, name } of stored.favorRequests ?? [])
        if (status === 'pending')
          writeNews(context, characterId, {
            factionId: id,
            text: `${stored.name} does no favors any more`,
            lines: [`Not decided: ${name}`],
          })
    return mark(context, faction, 'deleted', deleted, deleted ? 'deleted (kept as history)' : 'restored')
  },
})

function mark(context: CommandContext, faction: Faction, flag: 'hidden' | 'deleted', on: boolean, change: string) {
  // A missing flag counts as false. Asking for the present state writes no event and leaves the
  // revision as it is.
  if ((faction[flag] ?? false) === on) return nothingChanged
  if (on) faction[flag] = true
  else delete faction[flag]
  faction.revision += 1
  return context.writeEvent({ dmOnly: true, summary: `Faction ${change}: ${faction.name}` })
}

/** Whether a faction speaks only of what the campaign has. */
function checkFactionInput({ shops, journal }: CampaignTable, input: FactionInput): void {
  const { tiers, priceByTier, shopPriceByTier = {}, controls } = input
  // An empty set of prices passes. A price under beloved fails unless one of the tiers has that
  // ID.
  const hasTiers = (prices: object) => Object.keys(prices).every((key) => tiers.some(({ id }) => id === key))
  const shopIds = new Set(shops.map(({ id }) => id))
  const locationIds = new Set(readMarket(journal.market).locations.map(({ id }) => id))
  must(hasTiers(priceByTier), "Each price belongs to one of this faction's tiers.")
  must(
    controls.shopIds.every((shopId) => shopIds.has(shopId)),
    'Choose existing shops for this faction.',
  )
  must(
    controls.locationIds.every((locationId) => locationIds.has(locationId)),
    'Choose existing locations for this faction.',
  )
  must(allDistinct(controls.shopIds) && allDistinct(controls.locationIds), 'Each shop and location can be listed once.')
  for (const [shopId, prices] of Object.entries(shopPriceByTier)) {
    must(shopIds.has(shopId), 'A shop price belongs to an existing shop.')
    must(hasTiers(prices), "Each shop price belongs to one of this faction's tiers.")
  }
}

/**
 * Blank notes and empty shop prices are left out, so an emptied field and one that was not filled
 * in look the same to the merge and in storage.
 */
function storedFields({ note = '', shopPriceByTier = {}, ...fields }: FactionInput): FactionInput {
  return {
    ...fields,
    ...(note.trim() && { note: note.trim() }),
    ...(Object.keys(shopPriceByTier).length > 0 && { shopPriceByTier }),
  }
}

/** A list that is too large already may still shrink. */
function assertRoom(before: readonly Faction[], after: readonly Faction[]): void {
  // Counts UTF-8 bytes and not characters, so an é weighs 2. Over the limit, the new list may be
  // at most as large as the old: going from 400,100 to 400,090 bytes passes, to 400,101 doesn't.
  const size = utf8Length(JSON.stringify(after))
  must(
    size <= mostBytes || size <= utf8Length(JSON.stringify(before)),
    "This campaign's factions are full (400 KB in total). Shorten descriptions or notes, or have factions control fewer shops (deleted factions are kept as history and still count); nothing was saved.",
  )
}
