/*
 * Works out the short facts that a record's card lists. Each candidate is either text or, where it
 * doesn't apply, false or undefined; the filter at the end keeps the texts in the order in which
 * they are written. The seat matters throughout: facts about pins are for the DM, and who is
 * present is told from the standpoints of the one who looks.
 */
import { findById } from '#model/base/index-of-id.ts'
import { joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readServices } from '#model/records/places/services-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { type RecordReference, sameRecordReference } from '#model/records/world/record-reference.ts'
import { recordAccessible } from '#model/rules/maps/record-access.ts'
import { recordLocationId } from '#model/rules/maps/record-spots.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { isApart, isPartySplit } from '#model/rules/party/party-groups.ts'
import { groupAtLocation } from '#model/rules/party/reach.ts'
import { locationAnchor } from '#model/rules/places/location-anchor.ts'
import { serviceProviderLabel } from '#model/rules/services/service-labels.ts'
import { approvedOffers } from '#model/rules/services/service-offers.ts'
import { settlementLabel, settlementProfileAt } from '#model/rules/settlements/settlement-profile.ts'
import type { Seat } from '#storage/device/seat.ts'

/** What is to know of a record at one glance. */
export function placeStatus(table: CampaignTable, reference: RecordReference, seat: Seat, map: MapRecord): string[] {
  const { kind, id } = reference
  const isDm = seat.role === 'dm'
  const pin = map.connected?.placements.find(({ record }) => sameRecordReference(record, reference))
  // Tells apart two reasons for a missing pin: with an anchor the record is drawn at its location,
  // without one it isn't on this map.
  const hasAnchor = locationAnchor(map, table, recordLocationId(table, reference)) !== undefined
  const shop = kind === 'shop' ? findById(table.shops, id) : undefined
  const settlement = kind === 'location' ? settlementProfileAt(table.journal, id) : undefined
  // An inherited profile is introduced by the location it comes from, as in "Oakford: ", so that
  // it isn't taken for the record's own.
  const town = settlement?.inherited ? `${settlement.location.name}: ` : ''
  const facts = [
    shop && (shop.closed ? 'Closed' : 'Open'),
    settlement && town + settlementLabel(settlement),
    kind !== 'location' && presentText(table, reference, seat),
    shop && servicesText(table, shop.id),
    !recordAccessible(table, reference, seat) && 'Viewing only',
    isDm && pin?.visibility === 'dm' && 'DM only pin',
    // Its card is still open after its pin is gone.
    isDm && !pin && kind !== 'location' && (hasAnchor ? 'Shown at its location' : 'Not on this map'),
  ]
  return facts.filter((fact) => typeof fact === 'string')
}

/** Who of the party is there, as far as the viewer knows. */
function presentText(table: CampaignTable, reference: RecordReference, seat: Seat): string | undefined {
  const locationId = recordLocationId(table, reference)
  const standpoints = seatStandpoints(table, seat)
  // Each group is asked about by itself, to learn which of them are here and not just whether one
  // is.
  const here = standpoints.filter((groupId) => groupAtLocation(table, locationId, [groupId]))
  if (here.length === 0) return undefined
  // Must come before the plain "The party is here": with two of three standpoints here and no
  // split, the DM would otherwise be told that all are.
  if (seat.role === 'dm' && here.length < standpoints.length && !isPartySplit(table))
    return 'Some of the party are here'
  // For a player whose standpoints here are all apart, this goes before the group names.
  if (seat.role !== 'dm' && here.every((standpoint) => isApart(standpoint))) return 'Your character is here'
  if (!isPartySplit(table)) return 'The party is here'
  // Reached only when the party is split: one name takes "is", two take "are".
  const names = here.map((groupId) => groupBadge(table, groupId).name)
  return `${joinNames(names)} ${names.length === 1 ? 'is' : 'are'} here`
}

function servicesText({ journal }: CampaignTable, shopId: string): string | false {
  // Providers without an approved offer are left out, as there is nothing to use there yet.
  const providers = readServices(journal.services).providers.filter(
    (provider) => provider.shopId === shopId && approvedOffers(provider).length > 0,
  )
  // "Workshop · Smithy" becomes "Smithy"; the same dot parts the services, so the prefix would
  // look like a service of its own.
  const labels = providers.map((provider) => serviceProviderLabel(provider).replace(/^Workshop · /, ''))
  // False when no label is left, which the caller filters out.
  return labels.length > 0 && `Services: ${labels.join(' · ')}`
}
