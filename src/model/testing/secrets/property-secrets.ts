/*
 * Gives Ben a house and a ship with all that goes on there, and the campaign an inn and a fence,
 * with the secret text and amount in what Ana's player must not learn. propertySecrets adds the
 * holdings and their sites, then hands the same operations to runHouse and, for the extra records,
 * the fleet to hideTraffic; both push into the lists they are given. The records refer to each
 * other by id, and to maps and people from other secrets, so an id has to be changed everywhere at
 * once. Operations, fleet and finances are kept if they exist, but the services are set anew.
 */
import type { TableDraft } from '../../records/campaign-table.ts'
import { emptyPropertyOperations, type PropertyOperationsState } from '../../records/estates/property-operations.ts'
import type { PropertySite } from '../../records/estates/property-site.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { defaultShipConfig } from '../../records/fleet/default-ship-config.ts'
import { emptyFleet, type FleetState } from '../../records/fleet/fleet-state.ts'
import type { ShipFacility } from '../../records/fleet/ship-facility.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { ServiceOffer } from '../../records/places/service-offer.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { emptyServices } from '../../records/places/services-state.ts'
import { holding } from '../campaign.ts'
import { barnJob } from '../estate.ts'
import { greta } from '../staffed-mill.ts'
import type { Secret, Truth } from './secret.ts'

/** What goes on at Ben's house and on his ship, which lies in a private dock, and what only the DM knows of Ana's ship. */
export const propertySecrets: Secret = (draft, truth) => {
  const { holdings, journal } = draft
  const { text, copper, extra } = truth
  const property = { kind: 'property', unitCopper: 5000 } as const
  holdings.push(holding({ ...property, id: 'ship', name: 'Ship' }))
  holdings.push(holding({ ...property, id: 'house', purseId: 'ben', name: text }))
  holdings.push(holding({ ...property, id: 'hulk', purseId: 'ben', name: text, locationId: 'city' }))
  // The party's own ship is in port, where a lot can be done with it.
  for (const gull of holdings.filter(({ id }) => id === 'gull')) gull.locationId = 'city'
  const config = defaultShipConfig()
  // The hulk borrows the ship's template, so two templates serve three sites. The house has null
  // for its capacity, while both vessels take theirs from the ship's config.
  const siteOf = (propertyId: string): PropertySite => ({
    propertyId,
    templateKey: propertyId === 'hulk' ? 'ship' : propertyId,
    enabled: true,
    access: 'owner',
    accessPurseIds: [],
    capacityWeight: propertyId === 'house' ? null : config.stats.cargoWeight,
    completedTemplates: [],
    notes: text,
  })
  // Must come before the next line, which takes out the journal's own lists: what is pushed to
  // them lands in the draft.
  journal.propertyOperations ??= emptyPropertyOperations()
  const { templates, materials, sites } = journal.propertyOperations
  templates.push(
    ...['ship', 'house'].map((key) => ({
      key,
      name: key === 'ship' ? 'Ship' : text,
      propertyType: 'other' as const,
      capabilities: [],
    })),
  )
  if (extra) materials.push({ key: 'gold', name: text, unit: 'bar' })
  sites.push(...['ship', 'house', 'hulk'].map(siteOf))
  runHouse(draft, journal.propertyOperations, truth)
  // The base of both vessels. The hulk's spread is shallow, so nested objects such as the stats
  // are shared, and changing them in place on one vessel would change the other.
  const vessel: Vessel = {
    ...config,
    propertyId: 'ship',
    mode: 'docked',
    facilityId: null,
    installed: [],
    arrearsCopper: 0,
    expenseRemainder: 0,
    dmNotes: text,
  }
  // A ship with arrears doesn't change hands, or Ana would learn of it.
  const hulk: Vessel = { ...vessel, propertyId: 'hulk', facilityId: 'slip', installed: [text], arrearsCopper: copper }
  journal.fleet ??= emptyFleet()
  journal.fleet.vessels.push(vessel, hulk)
  // The hulk's facilityId names this dock, so the two ids must stay the same.
  journal.fleet.facilities.push(privateDock('slip', truth))
  if (extra) hideTraffic(journal.fleet, truth)
}

/**
 * Lets in Ben's purse and isn't public. All three prices take the secret amount, and the secret
 * text stands in the dimensions as well as in the name.
 */
const privateDock = (id: string, { text, copper }: Truth): ShipFacility => ({
  id,
  propertyId: null,
  name: text,
  locationId: 'city',
  public: false,
  accessPurseIds: ['ben'],
  slots: 5,
  maxLengthFeet: 100,
  maxDimensions: text,
  dockCopper: copper,
  dryCopper: copper,
  yardCopper: copper,
  repair: true,
  upgrades: true,
})

/** Another dock, and who comes and goes where Ana isn't let in. */
function hideTraffic({ facilities, boarding, voyages }: FleetState, truth: Truth): void {
  const { text, copper } = truth
  // The voyage below names this dock as its destination, so the two ids belong together.
  facilities.push(privateDock('cove', truth))
  boarding.push({
    id: 'wish',
    propertyId: 'hulk',
    purseId: 'ben',
    action: 'board',
    status: 'pending',
    requestedBy: 'bens-seat',
  })
  // Begins and ends in the city, so the dock is what sets the destination apart. It is still a
  // proposal, with none of its 1440 minutes elapsed.
  voyages.push({
    id: 'run',
    propertyId: 'hulk',
    originId: 'city',
    destinationId: 'city',
    destinationFacilityId: 'cove',
    durationMinutes: 1440,
    elapsedMinutes: 0,
    budgetCopper: copper,
    spentCopper: 0,
    travelExpenseRemainder: 0,
    payerId: 'ben',
    captainId: null,
    crewPurseIds: ['ben'],
    status: 'proposed',
    message: text,
    requestedBy: 'bens-seat',
    routeVersion: 1,
    routeNotes: text,
  })
}

/** Work, staff, tenants, goods and post of the house; and Ana's own rope, which she left there when she was let in. */
function runHouse(
  { holdings, ledger, journal }: TableDraft,
  operations: PropertyOperationsState,
  { text, copper, extra }: Truth,
): void {
  // Spread into the house's records, so that they all point to the same property.
  const here = { propertyId: 'house' }
  const custody = { kind: 'property', ...here } as const
  // The secret amount serves as a day as well as a price: with 700, a letter sent on day 0 is due
  // on day 700.
  const at = { sentDay: 0, dueDay: copper, feeCopper: copper, budgetCopper: copper }
  const order = { kind: 'message', text } as const
  const wages = { wageCopper: copper, periodDays: 30, budgetCopper: copper, notes: text }
  // For whole amounts from 0 up the quantity is between 1 and 5: 703 leaves 3 and gives 4. Adding
  // 1 keeps the chest from ever having a quantity of 0.
  const chest = holding({ id: 'chest', purseId: 'ben', name: text, quantity: 1 + (copper % 5), custody })
  holdings.push(chest, holding({ id: 'left-rope', purseId: 'ana', custody }))
  operations.jobs.push(
    barnJob({ ...here, id: 'cellar', purseId: 'ben', name: text, message: text, requestedBy: 'bens-seat' }),
  )
  // Later spreads win, so the house and these wages replace whatever greta has in the same fields.
  // The letter and the standing order name the cook as their manager, and npcId points to the spy
  // from hiddenPeople.
  operations.staff.push({ ...greta, ...here, ...wages, id: 'cook', name: text, npcId: 'spy' })
  operations.rentals.push({
    ...here,
    tenant: text,
    // A house with tenants doesn't change hands, or Ana would learn of it.
    occupied: true,
    active: true,
    incomeCopper: copper,
    upkeepCopper: 0,
    periodDays: 30,
    notes: text,
  })
  // Prepared in both campaigns, like the shipment, the supplier, the wish and the standing order
  // after it, but pushed only beyond the check for extra further down.
  const letter = { ...here, ...at, senderId: 'ben', ownerId: 'ben', managerId: 'cook', originId: 'city', order }
  const shipment = { ...here, id: 'crate', ownerId: 'ben', holdingId: 'crate', sentDay: 0, dueDay: copper }
  const supplier = { ...here, stockId: 'vial', materialKey: 'timber', deliveryDays: 1, weight: 1 }
  const wish = { ...here, holdingId: 'chest', purseId: 'ben', requestedBy: 'bens-seat', itemBefore: text }
  const repeated = { ...here, managerId: 'cook', order, budgetCopper: copper, periodDays: 7, nextDay: copper }
  const event = { ...here, at: 5, kind: 'management', summary: text } as const
  const rule = { id: 'estate-wage-cook', name: text, purseId: 'ben', kind: 'expense', periodDays: 30 } as const
  // Keeps the loans and rules that privateNotes has set; only a journal without finances gets
  // empty ones.
  journal.finance ??= emptyFinance()
  journal.finance.rules.push({
    ...rule,
    copper,
    holdingId: 'house',
    estateOperation: 'wage',
    active: true,
    carryDays: 0,
    arrears: copper,
  })
  journal.events.push({ ...event, id: 'h1' }, { ...event, id: 'h2', purseId: 'ben', kind: 'request' })
  // Found only if hiddenMaps has run. Otherwise this is undefined, and the guard at the end of the
  // function leaves the map alone.
  const city = journal.world?.maps.find(({ id }) => id === 'm1')
  if (extra) journal.news = [{ id: 'n1', at: 5, purseId: 'ben', propertyId: 'house', text, lines: [text] }]
  // Everything after this line exists in one campaign only, as does the news above.
  if (!extra) return
  // Holding and shipment point to each other: the custody names the shipment's id, and the
  // shipment's holdingId names this one. Both are called crate.
  holdings.push(holding({ id: 'crate', purseId: 'ben', custody: { kind: 'transit', ...here, shipmentId: 'crate' } }))
  operations.letters.push({ ...letter, id: 'letter', status: 'in-transit', receipt: text })
  operations.shipments.push({ ...shipment, status: 'in-transit', message: text })
  operations.suppliers.push({ ...supplier, id: 'lamps', deliveryCopper: copper })
  operations.withdrawals.push({ ...wish, id: 'wish', quantity: 1, status: 'pending', reason: text })
  operations.standingOrders.push({ ...repeated, id: 'monthly', active: true, receipt: text })
  journal.events.push({ ...event, id: 'h3' })
  // The amount is 0, so no money shows that a letter was sent; the row itself and its summary are
  // the secret.
  ledger.push({ id: 'postage', purseId: 'ben', shopId: null, summary: `Postage: letter to ${text}`, copper: 0, at: 5 })
  if (city) city.propertyId = 'house'
}

/** What a rumour is about before anybody pays for it, offers that the DM hasn't approved, and what Ben ordered. */
export const serviceSecrets: Secret = ({ journal }, { text, copper, extra }) => {
  const keeper = { description: '', barterAllowed: false, controllerPurseId: null }
  // The inn and Ben's order both name Mira by this id, and so do the forge and its order in
  // smithSecrets.
  journal.world?.npcs.push({ ...keeper, id: 'mira', name: 'Mira', locationId: 'city', visible: true })
  const offer = {
    key: 'bed',
    name: 'Bed',
    description: '',
    approved: true,
    priceCopper: 50,
    time: { kind: 'per-night', maxNights: 7 },
    review: 'auto',
    output: { kind: 'record' },
    tiers: [{ key: 'common', name: 'Common', nightCopper: 50, mealCopper: 5, offered: true }],
  } satisfies ServiceOffer
  const provider = { preset: 'blank', shopId: 'smith', npcId: 'mira', name: 'Inn', description: '' } as const
  // Spread from the open offer, then given a key, name and price of its own. The inn lists it in
  // one campaign only.
  const secretOffer = { ...offer, key: 'secret', name: text, priceCopper: copper, approved: false }
  // Ben's price is the secret amount, although the offer kept in the terms says 50. The terms hold
  // the names of inn, keeper and shop beside their ids.
  const order: ServiceOrder = {
    id: 'bath',
    providerId: 'inn',
    offerKey: 'bed',
    purseId: 'ben',
    request: { beneficiaryPurseIds: [], units: 1, contributions: [] },
    terms: {
      kind: 'inn',
      providerName: 'Inn',
      npcId: 'mira',
      npcName: 'Mira',
      shopId: 'smith',
      shopName: 'Anvil',
      locationId: 'city',
      placeName: 'Stormport',
      settlement: 'city',
      offer,
      units: 1,
      priceCopper: copper,
      beneficiaries: [],
      components: [],
      lines: [],
      review: 'auto',
      workDays: 0,
    },
    orderedDay: 0,
    orderedMinute: 0,
    progressDays: 0,
    status: 'completed',
    message: text,
    history: [],
  }
  // Replaces any services that the journal had. The rumour's teaser is the same in both campaigns
  // while its text is the secret, and Ben is its one buyer.
  journal.services = {
    ...emptyServices(),
    orders: [order],
    providers: [
      {
        ...provider,
        id: 'inn',
        kind: 'inn',
        offers: extra ? [offer, secretOffer] : [offer],
        rumours: [{ id: 'tale', teaser: 'A tale', text, priceCopper: 5, once: 'party', buyers: ['ben'] }],
      },
      { ...provider, id: 'fence', kind: 'fence', name: text, offers: [] },
    ],
  }
}
