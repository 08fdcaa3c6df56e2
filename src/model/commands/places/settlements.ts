/*
 * Lets the DM set how big each city or town is, which ladder of tiers the campaign uses, and what
 * limits apply to each tier. The commands read the settlements from the journal as it was before,
 * check the request against them and write a new section to the draft through the store rules.
 * Profiles and limits refer to tiers of the current ladder by ID, so changing the ladder is
 * refused while a place uses a tier that the new one lacks. Each successful change is reported in
 * an event that only the DM reads.
 */
import { findById } from '../../base/index-of-id.ts'
import { ownField } from '../../base/own-field.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { id } from '../../records/fields.ts'
import { readMarket } from '../../records/places/market-state.ts'
import {
  mostSettlements,
  settlementLadderFormSchema,
  settlementLimitsFormSchema,
  settlementProfileSchema,
  type Settlements,
  tooManySettlements,
} from '../../records/places/settlements.ts'
import { ladderTiers, settlementLadder, settlementLadderPresets } from '../../rules/settlements/settlement-ladders.ts'
import {
  compactSettlementLimits,
  salePolicyLabel,
  settlementLimits,
} from '../../rules/settlements/settlement-limits.ts'
import { isSettlementKind } from '../../rules/settlements/settlement-profile.ts'
import { clearSettlementProfile, storeSettlements } from '../../rules/settlements/store-settlements.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'

/**
 * Stands in for a missing section. It is shared by all commands here, so build new objects from it
 * and don't write to it.
 */
const noSettlements: Settlements = { places: {} }

/**
 * Null means that there is no profile: as `before` that none was seen, as `profile` that it is to
 * be cleared. Unknown fields are refused and not silently dropped.
 */
const profile = settlementProfileSchema.strict().nullable()

const onlyDm = 'Only the DM can change settlements.'

/** The DM says how big a city or town is, or leaves that open. */
export const saveSettlementProfile = defineCommand({
  kind: 'settlement-profile',
  onlyDm,
  schema: z.object({ locationId: id, before: profile, profile }),
  describe: ({ profile: after, locationId }) => `${after ? 'Set' : 'Clear'} settlement size · location ${locationId}`,
  // Pairs what is stored now with what the DM saw, under the sentence that tells them apart. It
  // looks at this one place, so changes to other places don't get in the way.
  terms: ({ journal: { settlements } }, { locationId, before }) => ({
    "This place's settlement changed elsewhere. Refresh before saving; nothing was saved.": [
      settlements && ownField(settlements.places, locationId),
      before,
    ],
  }),
  run(context, { locationId, profile: after }) {
    const settlements = context.before.journal.settlements ?? noSettlements
    const stored = ownField(settlements.places, locationId)
    const location = findById(readMarket(context.before.journal.market).locations, locationId)
    // Clearing comes before the checks on the location, so a profile whose place is gone can still
    // be cleared; the event then speaks of 'a removed place'. If there was no profile, no event is
    // written either.
    if (!after) {
      if (!clearSettlementProfile(context.draft.journal, locationId)) return nothingChanged
      return tell(context, `Settlement profile cleared: ${location?.name ?? 'a removed place'}`)
    }

    if (!location) refuse('This place no longer exists. Refresh.')
    must(
      isSettlementKind(location),
      "Only cities and towns have a settlement tier; an area shares its city's or town's.",
    )
    const tier = findById(ladderTiers(settlements), after.tier) ?? refuse("Choose a tier from this campaign's ladder.")
    // Compares with undefined, so a purse of 0 counts as set and may have a refill.
    must(after.refill === undefined || after.purse !== undefined, 'Set a merchant purse before its refill.')
    // The maximum stops new entries only. A campaign that is full can still change the profiles it
    // has.
    must(stored || Object.keys(settlements.places).length < mostSettlements, tooManySettlements)
    const places = { ...settlements.places, [locationId]: after }
    storeSettlements(context.draft.journal, { ...settlements, places })
    tell(context, `Settlement tier saved: ${location.name} · ${tier.name}`)
  },
})

/** The DM chooses by which sizes the campaign's towns are told apart, and what these are called. */
export const chooseSettlementLadder = defineCommand({
  kind: 'settlement-ladder',
  onlyDm,
  schema: z.object({ before: settlementLadderFormSchema, after: settlementLadderFormSchema }),
  describe: ({ after }) => `Settlement sizes · ${after.ladder === 'simple' ? 'five steps' : 'eight sizes'}`,
  terms: 'The settlement ladder changed elsewhere. Refresh before saving; nothing was saved.',
  saves: 'after',
  run(context, { after: { ladder, names } }) {
    const settlements = context.before.journal.settlements ?? noSettlements
    const { name: ladderName, tiers } = settlementLadderPresets[ladder]
    must(
      Object.keys(names).every((tierId) => findById(tiers, tierId)),
      "Each name belongs to one of this ladder's tiers.",
    )
    // Counts places and not tiers: two towns of the same missing tier make 2. One place gets its
    // own sentence because the wording changes in more than the noun.
    const lost = Object.values(settlements.places).filter(({ tier }) => !findById(tiers, tier)).length
    if (lost === 1)
      refuse("1 place uses a tier this ladder doesn't have. Change or clear its tier first; nothing was saved.")
    must(
      lost === 0,
      `${countOf(lost, 'place uses tiers', 'places use tiers')} this ladder doesn't have. Change or clear their tiers first; nothing was saved.`,
    )
    // Stores just the names that differ from the preset. A thorp called 'Thorp' is left out, a
    // town called 'Borough' is kept.
    const ownNames = Object.entries(names).filter(([tierId, name]) => findById(tiers, tierId)?.name !== name)
    // Built afresh and not spread from the old section, because going back to 'pf1' must drop the
    // stored ladder; its absence means 'pf1'. The limits are first completed under the old ladder
    // and then reduced for the new one.
    storeSettlements(context.draft.journal, {
      places: settlements.places,
      ...(ladder !== 'pf1' && { ladder }),
      names: Object.fromEntries(ownNames),
      limits: compactSettlementLimits(settlementLimits(settlements), ladder),
    })
    tell(context, `Settlement ladder saved: ${ladderName}`)
    // Describes the ladder before this change, since `settlements` was read from `context.before`.
    return settlementLadder(settlements)
  },
})

/** The DM limits what shops pay for one item and how rare new shops' stock is, by the size of their town. */
export const limitSettlements = defineCommand({
  kind: 'settlement-limits',
  onlyDm,
  schema: z.object({ before: settlementLimitsFormSchema, after: settlementLimitsFormSchema }),
  describe: ({ after: { sale, rarity } }) => {
    const cap = { off: 'off', refuse: 'refuses', 'pay-limit': 'pays the limit' }[sale]
    return `Settlement limits · sale cap ${cap} · rarity cap ${rarity ? 'on' : 'off'}`
  },
  terms: 'The settlement limits changed elsewhere. Refresh before saving; nothing was saved.',
  saves: 'after',
  run(context, { after }) {
    const settlements = context.before.journal.settlements ?? noSettlements
    const tiers = ladderTiers(settlements)
    // Merging the two records is harmless here: a tier in both overwrites one value with the
    // other, but just the keys are looked at.
    must(
      Object.keys({ ...after.saleLimits, ...after.maxRarity }).every((tierId) => findById(tiers, tierId)),
      "Each limit belongs to one of this campaign's tiers. Refresh; nothing was saved.",
    )
    // Keeps what differs from the ladder's defaults, so a form sent back unchanged adds nothing to
    // the journal.
    const limits = compactSettlementLimits(after, settlements.ladder)
    storeSettlements(context.draft.journal, { ...settlements, limits })
    tell(
      context,
      `Settlement limits saved: sale cap ${salePolicyLabel(after.sale)}; rarity cap ${after.rarity ? 'on' : 'off'}`,
    )
    return settlementLimits(settlements)
  },
})

/**
 * Returns nothing, so `return tell(...)` above simply ends the run.
 */
function tell(context: CommandContext, summary: string): void {
  context.writeEvent({ summary, dmOnly: true })
}
