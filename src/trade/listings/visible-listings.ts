import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Listing } from '#model/records/trade/listing.ts'

/** Players have no use for what is sold out. */
export function visibleListings({ listings }: CampaignTable, { role }: Pick<Actor, 'role'>): readonly Listing[] {
  return role === 'dm' ? listings : listings.filter(({ quantity }) => quantity !== 0)
}
