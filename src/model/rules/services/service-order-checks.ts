/*
 * Compares a sent order with the campaign as it stands and gives the DM one line for each
 * condition. The order is quoted again for today's price, while people, shop, funds, components
 * and item are looked up one by one against the stored terms. The fresh quote's refusal is shown
 * only when no other line explains the trouble.
 */
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { attempt } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { readServices } from '../../records/places/services-state.ts'
import { gatherLikeLots } from '../items/like-lots.ts'
import { checkCarriedItem } from './carried-items.ts'
import { isPresentAt, npcPresentAt } from './presence.ts'
import { quoteServiceOrder } from './quote-service-order.ts'
import { approvedOffers } from './service-offers.ts'

interface ServiceOrderCheck {
  ok: boolean
  text: string
}

/** The order worked out once more, as things stand now. */
export function quoteOrderAgain(table: CampaignTable, { id, providerId, offerKey, purseId, request }: ServiceOrder) {
  // The order's own id goes along, so that its lessons aren't taken for a second course.
  return quoteServiceOrder(table, providerId, offerKey, purseId, request, id)
}

/** What the DM looks at before agreeing to an order: whatever changed since it was sent isn't ok. */
export function serviceOrderChecks(campaign: CampaignTable, order: ServiceOrder): ServiceOrderCheck[] {
  // The lookups below use this table, not `campaign`.
  const table = gatherLikeLots(campaign, order.request.contributions)
  const { purseId, terms } = order
  const { priceCopper, npcId, npcName, shopName, placeName, beneficiaries, components, item } = terms
  const shop = findById(table.shops, terms.shopId)
  const payer = findById(table.purses, purseId)
  const payerName = payer?.name ?? 'the payer'
  // Either a quote or, when refused, the sentence as a string; the `typeof` tests below tell them
  // apart.
  const again = attempt(() => quoteOrderAgain(table, order))

  // A set, so a payer who is also a beneficiary gets one line.
  const people = new Set([purseId, ...beneficiaries.map((beneficiary) => beneficiary.purseId)])
  const checks = [...people].map((id): ServiceOrderCheck => {
    const purse = findById(table.purses, id)
    if (!purse) return { ok: false, text: 'A character on this order no longer exists' }
    return { ok: isPresentAt(table, shop?.locationId, id), text: `${purse.name} is at ${placeName}` }
  })
  checks.push({
    ok: npcPresentAt(table, npcId, shop?.locationId),
    text: `${npcName} is at ${shopName}, visible, not on downtime`,
  })
  const provider = findById(readServices(table.journal.services).providers, order.providerId)
  // Undefined when the provider is gone, which is why the check below compares with `true`.
  const isOffered = provider && approvedOffers(provider).some(({ key }) => key === order.offerKey)
  // Where there is no price any more, another line says why.
  const priceNow = typeof again === 'string' ? priceCopper : again.terms.priceCopper
  // The note appears for a lower price as well as a higher one, and either fails the line.
  const now = priceNow === priceCopper ? '' : ` (it costs ${formatCopper(priceNow)} now)`
  checks.push({
    ok: isOffered === true && shop !== undefined && !shop.closed && priceNow === priceCopper,
    text: `${shopName} open; offer still approved at ${formatCopper(priceCopper)}${now}`,
  })
  const funds = payer ? coinsToCopper(payer.coins) : 0
  checks.push({
    ok: payer !== undefined && funds >= priceCopper,
    text: `${payer?.name ?? 'The payer'} has ${formatCopper(funds)} (needs ${formatCopper(priceCopper)})`,
  })
  for (const { holdingId, holdingName, label, quantity } of components) {
    // No holding is named for this component, so there is nothing to look for among the payer's
    // things.
    if (holdingId === null) continue
    const lot = findById(table.holdings, holdingId)
    // Being owned isn't enough: a lot in custody, reserved, pooled or equipped fails even when its
    // quantity would do.
    const isCarried = lot?.purseId === purseId && !lot.custody && !lot.reservedFor && !lot.pool && !lot.equipped
    checks.push({
      ok: isCarried && lot.quantity >= quantity,
      text: `${holdingName || label} still carried by ${payerName} and not equipped`,
    })
  }
  if (item) {
    const carried = attempt(() => checkCarriedItem(table, item.holdingId, purseId, 'gone'))
    checks.push({
      ok: typeof carried !== 'string',
      text: `${item.name} is still owned and carried by ${payerName}`,
    })
  }
  // Catches reasons that no line covers, such as a pupil who has since begun the same lessons. It
  // must come last, once all other lines are in.
  if (typeof again === 'string' && checks.every(({ ok }) => ok)) checks.push({ ok: false, text: again })
  return checks
}
