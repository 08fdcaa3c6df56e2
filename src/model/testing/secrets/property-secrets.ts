import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertySite } from '../../records/estates/property-site.ts'
import { defaultShipConfig } from '../../records/fleet/default-ship-config.ts'
import { emptyFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { ServiceOffer } from '../../records/places/service-offer.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { emptyServices } from '../../records/places/services-state.ts'
import { holding } from '../campaign.ts'
import type { Secret } from './secret.ts'

/** What goes on at Ben's house, and what only the DM knows of Ana's ship. */
export const propertySecrets: Secret = ({ holdings, journal }, { text, copper, extra }) => {
  const property = { kind: 'property', unitCopper: 5000 } as const
  holdings.push(holding({ ...property, id: 'ship', name: 'Ship' }))
  holdings.push(holding({ ...property, id: 'house', purseId: 'ben', name: text }))
  const siteOf = (propertyId: string): PropertySite => ({
    propertyId,
    templateKey: propertyId,
    enabled: true,
    access: 'owner',
    accessPurseIds: [],
    capacityWeight: null,
    completedTemplates: [],
    notes: propertyId === 'ship' ? '' : text,
  })
  journal.propertyOperations = {
    ...emptyPropertyOperations(),
    templates: ['ship', 'house'].map((key) => ({
      key,
      name: key === 'ship' ? 'Ship' : text,
      propertyType: 'other',
      capabilities: [],
    })),
    materials: extra ? [{ key: 'gold', name: text, unit: 'bar' }] : [],
    sites: ['ship', 'house'].map(siteOf),
    rentals: [
      {
        propertyId: 'house',
        tenant: text,
        // A house with tenants doesn't change hands, or Ana would learn of it.
        occupied: true,
        active: true,
        incomeCopper: copper,
        upkeepCopper: 0,
        periodDays: 30,
        notes: text,
      },
    ],
  }
  const vessel: Vessel = {
    ...defaultShipConfig(),
    propertyId: 'ship',
    mode: 'docked',
    facilityId: null,
    installed: [],
    arrearsCopper: 0,
    expenseRemainder: 0,
    dmNotes: text,
  }
  journal.fleet = { ...emptyFleet(), vessels: [vessel] }
}

/** What a rumour is about before anybody pays for it, offers that the DM hasn't approved, and what Ben ordered. */
export const serviceSecrets: Secret = ({ journal }, { text, copper, extra }) => {
  const keeper = { description: '', barterAllowed: false, controllerPurseId: null }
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
  const secretOffer = { ...offer, key: 'secret', name: text, priceCopper: copper, approved: false }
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
