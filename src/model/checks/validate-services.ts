/*
 * Refuses service providers and orders that break the rules of their kind or lose what they depend
 * on. Ids are compared across the whole lists, while the inner rules are applied only to records
 * that a change added or replaced. Shops, NPCs, locations and purses are looked up last, for the
 * campaign now and before, because a change elsewhere can take them away from a record that stayed
 * the same. Faults that were there before are let through by comparing record and sentence.
 */
import { recordsById } from '../base/index-of-id.ts'
import { must } from '../base/refusal.ts'
import { remembered } from '../base/remembered.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { allDistinct } from '../records/fields.ts'
import { isLinkProviderKind } from '../records/places/service-kinds.ts'
import type { ServiceOffer } from '../records/places/service-offer.ts'
import { isOpenOrder, type ServiceOrder } from '../records/places/service-order.ts'
import type { ServiceProvider } from '../records/places/service-provider.ts'
import { readServices } from '../records/places/services-state.ts'
import { serviceTimeByKind } from '../rules/services/service-offers.ts'
import type { CampaignCheck } from './assert-campaign.ts'
import { type CampaignIndex, indexCampaign } from './world/campaign-index.ts'

/** What providers offer fits their kind, orders have come as far as they say, and both still have what they need. */
export const validateServices: CampaignCheck = (table, { relaxed, before }) => {
  const { providers, orders } = readServices(table.journal.services)
  assertDistinct(providers, 'service providers')
  assertDistinct(orders, 'service orders')
  // What was wrong or missing already is no reason to refuse what has nothing to do with it.
  const earlier = before && readServices(before.journal.services)
  // Without an earlier campaign each provider counts as changed, so a campaign that is read in is
  // judged in full.
  if (earlier?.providers !== providers) changed(providers, earlier?.providers).forEach(assertSoundProvider)
  if (earlier?.orders !== orders) changed(orders, earlier?.orders).forEach(assertSoundOrder)
  // A relaxed check, or one with nothing to compare with, ends here without following references.
  if (relaxed || !before) return
  const missing = missingForServices(table)
  const missed = missing.size > 0 ? missingForServices(before) : missing
  // The earlier sentence is found by the record object itself. A provider that was replaced has
  // none, so a fault it carries over is refused even though its predecessor had it too.
  for (const [record, sentence] of missing) must(missed.get(record) === sentence, sentence)
}

/**
 * Compares objects, not ids or contents. With [a, b] earlier and [a, b2, c] now, b2 and c are
 * returned, even if b2 has the id of b.
 */
function changed<T>(records: readonly T[], earlier: readonly T[] = []): readonly T[] {
  const known = new Set(earlier)
  return records.filter((record) => !known.has(record))
}

const differ = (keys: readonly string[], what: string) => must(allDistinct(keys), `Duplicate ${what}.`)
const assertDistinct = (records: readonly { readonly id: string }[], what: string) =>
  differ(
    records.map(({ id }) => id),
    what,
  )
/**
 * An absent list counts as an empty one, so optional lists can be checked for duplicates without
 * asking first whether they are there.
 */
const keysOf = (records: readonly { readonly key: string }[] = []) => records.map(({ key }) => key)

function assertSoundProvider(provider: ServiceProvider): void {
  const { kind, name, offers, rumours = [], link, destinations, routes = [] } = provider
  // Link kinds and the others exclude each other's fields: the first have neither offers nor
  // rumours, the others no link settings. Loan terms and roles are narrowed further to one kind of
  // link each.
  if (isLinkProviderKind(kind)) {
    must(offers.length + rumours.length === 0, `${name}: a link opens another screen and has no offers.`)
    must(!link?.loan || kind === 'bank', `${name}: only a bank has loan terms.`)
    must(!link?.roles || kind === 'hire', `${name}: only a hire link has roles.`)
    differ(keysOf(link?.roles), 'hire roles')
  } else must(!link, `${name}: only fence, bank and hire links carry link settings.`)
  must(!destinations?.length || kind === 'courier', `${name}: only a courier has destinations.`)
  must(routes.length === 0 || kind === 'stable', `${name}: only a stable has coach routes.`)
  differ(keysOf(routes), 'coach routes')
  for (const { mapId, points, legs } of routes) {
    // A leg lies between two neighbouring points, so 4 points need exactly 3 legs. A route has all
    // three parts or none of them: a map alone is refused, and so are 4 points with 4 legs.
    const isDrawn = mapId !== undefined && points !== undefined && legs?.length === points.length - 1
    must(isDrawn || !(mapId || points || legs), 'A coach route needs its map, waypoints and terrain together.')
  }
  differ(
    (destinations ?? []).map(({ locationId }) => locationId),
    'courier destinations',
  )
  differ(keysOf(offers), 'service offers')
  assertDistinct(rumours, 'rumours')
  for (const offer of offers) assertSoundOffer(provider, offer)
}

function assertSoundOffer({ kind }: ServiceProvider, offer: ServiceOffer): void {
  // An offer that names no limit counts as one unit, which lets it pass the rule that Identify
  // looks at one item.
  const { time, feedCopper, tiers, components, target, maxUnits = 1, output, category, maxDays } = offer
  const rule = (holds: boolean, sentence: string) => must(holds, `${offer.name}: ${sentence}`)
  rule(
    kind !== 'stable' || time.kind === 'per-night' || time.kind === 'coach',
    'a stable offers stabling by the night or a coach.',
  )
  rule(kind === 'stable' || time.kind !== 'coach', 'only a stable runs a coach.')
  rule(kind === 'stable' || feedCopper === undefined, 'only a stable sells feed.')
  // A kind without a usual time accepts any that the stable rules above allow. For the sentence,
  // "per-night" becomes "per night".
  const usual = serviceTimeByKind[kind]
  rule(!usual || time.kind === usual, `this kind of service uses ${usual?.replace('-', ' ')} time.`)
  rule(kind !== 'inn' || tiers !== undefined, 'an inn offer needs room tiers.')
  rule(kind === 'inn' || !tiers, 'only an inn has room tiers.')
  differ(keysOf(tiers), 'room tiers')
  differ(keysOf(components), 'components')
  rule(!target || kind === 'sage' || kind === 'temple', 'only a sage or a temple identifies an item.')
  // Both halves are needed: an Identify offer with maxUnits 2 is refused even without components.
  rule(!target || (!components?.length && maxUnits === 1), 'Identify looks at one item and needs no components.')
  if (kind === 'trainer') {
    // A trainer's offer must have a category, no components and an output of kind "record". Other
    // kinds may have neither a category nor a limit of days.
    const makesNothing = category !== undefined && !components?.length && output.kind === 'record'
    rule(makesNothing, 'a subject needs a training category and makes nothing.')
  } else rule(!category && maxDays === undefined, "only a trainer's subjects have a category and days.")
  rule(kind !== 'sage' || target !== undefined, "a sage's offers identify a carried item.")
  rule(kind !== 'workshop' || output.kind === 'holding', 'a workshop order makes an item.')
}

/**
 * With 3 work days, a ready or claimed order needs progress of exactly 3 and a completion day,
 * which may be 0. Any other status passes with progress up to 3. An answer is accepted only on a
 * completed order whose terms name an item.
 */
function assertSoundOrder(order: ServiceOrder): void {
  const { status, reveal, terms, progressDays, completedDay } = order
  must(!reveal || (status === 'completed' && terms.item), 'Only an answered Identify order carries an answer.')
  const isDone = status === 'ready' || status === 'claimed'
  must(
    isDone ? progressDays === terms.workDays && completedDay !== undefined : progressDays <= terms.workDays,
    'Service order progress or completion is invalid.',
  )
}

const openOrders = remembered((orders: readonly ServiceOrder[]) => orders.filter(isOpenOrder))

/** The services that lack something of the rest of the campaign, with the sentence for whoever takes it away. */
function missingForServices(table: CampaignTable): ReadonlyMap<ServiceProvider | ServiceOrder, string> {
  const { providers, orders } = readServices(table.journal.services)
  const missing = new Map<ServiceProvider | ServiceOrder, string>()
  // Without services there is nothing to look up, so the campaign index isn't asked for.
  if (providers.length + orders.length === 0) return missing
  const campaign = indexCampaign(table)
  const known = new Set(providers.map(({ id }) => id))
  for (const provider of providers) {
    const sentence = missingForProvider(provider, campaign)
    // Whoever deletes a place or a person may not know who needs it.
    if (sentence) missing.set(provider, `${provider.name}: ${sentence}`)
  }
  for (const order of openOrders(orders)) {
    const { purseId, providerId, terms } = order
    const { npcs, purses, locations } = campaign
    // A missing recipient is named before anything else the order lacks, as each record holds one
    // sentence. Orders without a letter go straight to the second test.
    if (terms.letter && !npcs.has(terms.letter.recipientNpcId))
      missing.set(order, 'Resolve letters in transit before deleting their recipient.')
    else if (!purses.has(purseId) || !locations.has(terms.locationId) || !known.has(providerId))
      missing.set(order, 'Resolve open service orders before deleting their customer, provider or location.')
  }
  return missing
}

/**
 * Gives only the first thing that is missing, so the order of the tests decides which sentence the
 * user sees. The caller puts the provider's name in front.
 */
function missingForProvider(
  { shopId, npcId, link, routes, destinations, recipients, rumours }: ServiceProvider,
  { table, npcs, locations }: CampaignIndex,
): string | undefined {
  if (!recordsById(table.shops).get(shopId)?.locationId || !npcs.has(npcId))
    return 'A service provider needs an existing shop with a location and an existing NPC.'
  // A role that names no NPC may stay open; only one that names an unknown NPC is at fault.
  const unfilled = link?.roles?.find((role) => role.npcId && !npcs.has(role.npcId))
  if (unfilled) return `${unfilled.name}: choose an existing NPC for this role.`
  if (routes?.some(({ toLocationId }) => !locations.has(toLocationId)))
    return 'A coach route needs an existing Market location.'
  // Even an empty list is refused here, since its presence alone is what counts.
  if (recipients) return 'Courier recipients are worked out for each viewer, never stored.'
  if (destinations?.some(({ locationId }) => !locations.has(locationId)))
    return 'A courier destination needs an existing Market location.'
  return rumours?.some(({ text, buyers }) => !text || !buyers) ? 'A rumour needs its full text.' : undefined
}
