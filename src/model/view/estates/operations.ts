import { findById } from '../../base/index-of-id.ts'
import { byCodeUnit } from '../../base/text.ts'
import type { EstateLetter } from '../../records/estates/estate-post.ts'
import { type PropertyOperationsState, readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { recipeMaterials } from '../../rules/estates/recipe-materials.ts'
import { shownForges } from '../forges.ts'
import { shownGoodsKeys } from '../goods/holdings.ts'
import { shownListings, shownShopIds } from '../goods/shops.ts'
import { shownCommodities } from '../goods/trade-economy.ts'
import { ownPurses, seat } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { openLand, openProperties } from './open-properties.ts'

const sealed = { kind: 'message', text: 'Only the sender knows what it says.' } as const

/** What goes on at the properties that are open to the viewer. Who else is let in there, and what for, is the DM's. */
const ownOperations = viewPart(
  (viewing) => [
    viewing.table.journal.propertyOperations,
    openProperties(viewing),
    openLand(viewing),
    shownShopIds(viewing),
    seat(viewing),
    ownPurses(viewing),
  ],
  (stored, open, land, shopIds, actor, own) => {
    const all = readPropertyOperations(stored)
    // What was written under a former owner stays theirs. The new one sees that a letter still waits, not what it tells.
    const forReader = (letter: EstateLetter): EstateLetter | [] => {
      if (own.has(letter.senderId) || findById(land, letter.propertyId)?.purseId === letter.ownerId) return letter
      if (!isOpenRecord('letters', letter)) return []
      return letter.order.kind === 'message' ? { ...letter, order: sealed } : letter
    }
    const atOpen = <T extends { propertyId: string }>(records: readonly T[]) =>
      records.filter((record) => open.has(record.propertyId))
    return {
      sites: atOpen(all.sites).map((site) => ({
        ...site,
        accessPurseIds: site.accessPurseIds.filter((purseId) => own.has(purseId)),
      })),
      withdrawals: atOpen(all.withdrawals).filter(({ requestedBy }) => requestedBy === actor.id),
      jobs: atOpen(all.jobs),
      staff: atOpen(all.staff),
      rentals: atOpen(all.rentals),
      letters: atOpen(all.letters).flatMap(forReader),
      shipments: atOpen(all.shipments),
      standingOrders: atOpen(all.standingOrders),
      suppliers: atOpen(all.suppliers),
      postal: { ...all.postal, offices: all.postal.offices.filter(({ shopId }) => shopIds.has(shopId)) },
    }
  },
)

/** The purses that open properties name: who pays for work, who does it, who wrote or asked for something. */
export const workingPurses = viewPart(
  (viewing) => [ownOperations(viewing)],
  ({ jobs, staff, letters, withdrawals }) => [
    ...jobs.flatMap((job) => [job.purseId, ...job.assignments.map(({ purseId }) => purseId)]),
    ...staff.flatMap(({ npcId }) => npcId ?? []),
    ...letters.map(({ senderId }) => senderId),
    ...withdrawals.map(({ purseId }) => purseId),
  ],
)

/** The kinds of property that sites, offers and work name, and whatever those can be turned into. */
const shownTemplates = viewPart(
  (viewing) => [viewing.table.journal.propertyOperations, ownOperations(viewing), shownListings(viewing)],
  (stored, { sites, jobs }, listings) => {
    const { templates } = readPropertyOperations(stored)
    const used = new Set([
      ...sites.flatMap((site) => [site.templateKey, ...site.completedTemplates]),
      ...listings.flatMap((listing) => [listing.estateTemplateKey, ...(listing.estateAttachments ?? [])]),
      ...jobs.map((job) => job.recipe.resultTemplateKey),
    ])
    // A set that grows while it is gone through gives what was added, too.
    for (const key of used) {
      const template = templates.find((candidate) => candidate.key === key)
      for (const recipe of template?.recipes ?? []) used.add(recipe.resultTemplateKey)
    }
    // Each that is saved moves to the end of the DM's list.
    return templates.filter(({ key }) => used.has(key)).toSorted((a, b) => byCodeUnit(a.key, b.key))
  },
)

/** What repairs and upgrades of the ships take that are open to the viewer. */
const shipMaterials = viewPart(
  (viewing) => [viewing.table.journal.fleet, openProperties(viewing)],
  (fleet, open) =>
    readFleet(fleet)
      .vessels.filter(({ propertyId }) => open.has(propertyId))
      .flatMap(({ repairMaterials, upgrades }) => [repairMaterials, ...upgrades.map(({ materials }) => materials)])
      .flatMap((needed) => needed.map(({ materialKey }) => materialKey)),
)

export const shownOperations = viewPart(
  (viewing) => [
    viewing.table.journal.propertyOperations,
    ownOperations(viewing),
    shownTemplates(viewing),
    shownGoodsKeys(viewing),
    shownCommodities(viewing),
    shownForges(viewing),
    shipMaterials(viewing),
  ],
  (stored, own, templates, goods, commodities, forges, atShips): PropertyOperationsState => {
    const used = new Set([
      ...goods.materials,
      ...own.suppliers.map(({ materialKey }) => materialKey),
      ...templates.flatMap(({ recipes = [] }) => recipes.flatMap(recipeMaterials)),
      ...own.jobs.flatMap(({ recipe }) => recipeMaterials(recipe)),
      ...commodities.map(({ materialKey }) => materialKey),
      ...forges.flatMap((forge) => forge.materials.map(({ materialKey }) => materialKey)),
      ...atShips,
    ])
    const materials = readPropertyOperations(stored).materials.filter(({ key }) => used.has(key))
    return { templates, materials, ...own }
  },
)
