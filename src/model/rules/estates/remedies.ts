/** What helps where a delivery or a manager's order was held up, by the sentence that its record keeps. */
const remedies = {
  'Destination storage or shipment goods are unavailable.': 'The DM has to enable the property and its storage.',
  'Shipment ownership changed; ask the DM to review delivery.': 'The DM can retrieve the goods.',
  'An authorized manager or the party must receive this delivery.':
    'Be there on the day it is tried again, or have a paid manager with the duty “deliveries”.',
  'The DM must set the missing item weights before using weight-limited storage.':
    'Each item’s “Edit” in the inventory has its weight.',
  'This storage has insufficient remaining capacity.': 'Take something out of the storage first.',
  'Current ownership, manager or wage requirements block this order.':
    'The manager has to be active and paid, and the property needs the staff to run by itself.',
  'The manager is not authorized for this duty.': 'The DM can add the duty to the manager’s contract.',
  "The seasonal price is outside the owner's authorized limit.":
    'Wait for a season with a better price, or agree on another limit.',
  'The market order exceeds its authorized spending budget.': 'The order, or the manager, needs a larger budget.',
  'The order exceeds its authorized spending budget.': 'The order, or the manager, needs a larger budget.',
  'The property has insufficient unreserved commodity goods.': 'Store more of them at the property.',
  'Insufficient available funds.': 'The owner needs more coins at hand.',
  'The supplier no longer has that quantity.': 'The shop has to restock.',
  'Paused for owner review after handover.': 'The new owner decides whether it goes on.',
}

/** The reason that a record keeps, worded as the remedies know it: the type check notices another wording. */
export const remedied = (sentence: keyof typeof remedies): string => sentence

/** Why something was held up, and what to do about it. */
export function withRemedy(sentence: string): string {
  const known: Readonly<Record<string, string>> = remedies
  return [sentence, known[sentence]].filter(Boolean).join(' ')
}
