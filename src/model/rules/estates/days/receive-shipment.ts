/*
 * Takes the lot of a shipment into a property's store, or marks the shipment as blocked.
 * storeGoods makes all its checks before it touches the goods, so a refusal leaves the lot as it
 * was. The refusal's text becomes both the shipment's message and a held notice.
 */
import { attempt, must, refuse } from '../../../base/refusal.ts'
import type { Shipment } from '../../../records/estates/estate-post.ts'
import { assertStorageCapacity, siteCapabilities } from '../property-storage.ts'
import { type EstateDay, managerFor, siteOf } from './estate-day.ts'
import { remedied } from '../remedies.ts'

/** Takes in what arrives at a property. Where that fails, the goods wait for the DM. */
export function receiveShipment(today: EstateDay, shipment: Shipment): void {
  const { notices, goods, day } = today
  const { propertyId } = shipment
  // The callback returns an object, so a string can only be the text of a refusal.
  const held = attempt(() => {
    storeGoods(today, shipment)
    return shipment
  })
  if (typeof held === 'string') {
    Object.assign(shipment, { status: 'blocked', message: held })
    notices.push({ propertyId, summary: held, isHeld: true })
    return
  }
  Object.assign(shipment, { status: 'delivered', message: `Received on day ${day}.` })
  notices.push({ propertyId, summary: `Materials delivered to ${goods.find(propertyId)?.name} on day ${day}.` })
}

function storeGoods(today: EstateDay, { propertyId, holdingId, ownerId }: Shipment): void {
  const { goods, operations, isAt } = today
  const site = siteOf(today, propertyId)
  const lot = goods.find(holdingId)
  // A disabled site has no abilities here and is refused like one without storage.
  const abilities = site?.enabled ? siteCapabilities(operations, site) : undefined
  if (!site || !lot || !(abilities?.has('storage') || abilities?.has('construction-site')))
    refuse(remedied('Destination storage or shipment goods are unavailable.'))
  must(lot.purseId === ownerId, remedied('Shipment ownership changed; ask the DM to review delivery.'))
  must(
    isAt(propertyId) || managerFor(today, propertyId, 'deliveries'),
    remedied('An authorized manager or the party must receive this delivery.'),
  )
  assertStorageCapacity(site, goods.at(propertyId), lot)
  // Taken out and added again as a copy: StoredGoods files a holding by its custody when it is
  // added, so changing custody in place would leave it out of the property's lists.
  goods.remove([lot.id])
  goods.add({ ...lot, custody: { kind: 'property', propertyId } })
}
