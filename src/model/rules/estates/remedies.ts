/** What helps where a delivery, work, a voyage or a manager's order was held up, by the sentence that its record keeps. */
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
  'The property has insufficient unreserved commodity goods.':
    'Store more of them at the property. What its owner has there counts once the DM has linked it to the commodity, in “Trade Exchanges”.',
  'Insufficient available funds.': 'The owner needs more coins at hand.',
  'The supplier no longer has that quantity.': 'The shop has to restock.',
  'Choose stocked physical goods from an open shop.': 'The shop was closed that day, or sells them no more.',
  'Production needs a usable property, required operating staff and settled wages / upkeep.':
    'Pay what the property owes, and look at its condition and its staff.',
  'Paid work away from the party requires an authorized, paid manager.':
    'Be there while it is done, or have a paid manager with the duty “projects”.',
  "Remote contractor work exceeds the manager's authorized spending cap.":
    'The manager’s contract needs a larger budget, or the party has to be there.',
  'Insufficient voyage funds, budget or captain spending authority.':
    'The DM can raise the budget; its payer needs the coins, and a hired captain the authority to spend them.',
  'Settle ship maintenance arrears before sailing.': 'They are paid under “Ship expenses”.',
  'The ship needs its minimum paid crew or assigned aboard characters.':
    'The DM can let characters aboard sail. Or hire more: each contract counts as one whose role is sailor, crew, navigator or captain. Pay those whose wages are owed, and bring hired NPCs aboard.',
  'Sailing crew cannot also perform property project labor.':
    'Let others sail, or end their work at the property, also where it is held up.',
  'An unattended voyage needs an active, paid captain with manager authority.':
    'Hire a captain as a manager with delegated duties, pay the captain’s wages, or bring a captain who is an NPC aboard.',
  'Repair disabled hull, helm or movement components first.':
    'At sea only the DM can help: with its hit points in “DM ship settings”, or by teleporting the ship to a port.',
  'This facility has no available berth/storage slots.': 'The DM can let the ship moor without a berth.',
  'Paused for owner review after handover.': 'The new owner decides whether it goes on.',
}

/** The reason that a record keeps, worded as the remedies know it: the type check notices another wording. */
export const remedied = (sentence: keyof typeof remedies): string => sentence

/** Whoever has bought the materials, or sees them lie there, wonders. */
export const materialsRemedy =
  'Store them at the property. What lies there counts once it belongs to the party or to whoever pays for the work, and the DM has said in the storage which material it is.'

/** What to do about something that was held up; empty where its reason says it all. */
export function remedyFor(sentence: string): string {
  // Only the type widens here, so that any string can be looked up. The table itself goes without
  // such an annotation because `remedied` takes its exact sentences from `keyof typeof remedies`;
  // typed as a record of strings, it would let every wording through. The wide type promises a
  // string for each key, yet an unlisted sentence gives undefined, which has to become an empty
  // text.
  const known: Readonly<Record<string, string>> = remedies
  // What `reserveStageMaterials` writes carries an amount and a name, as in “Waiting for 3
  // planks.”, so it can't be a key and is known by how it begins. Other sentences have to match a
  // key to the letter, full stop included: “Insufficient available funds.” finds “The owner needs
  // more coins at hand.”, but without its full stop it finds nothing. Whoever rewords a sentence
  // where it is recorded has to reword the key too.
  return sentence.startsWith('Waiting for ') ? materialsRemedy : (known[sentence] ?? '')
}

/** Why something was held up, and what to do about it. */
export function withRemedy(sentence: string): string {
  // Dropping the empty remedy keeps a sentence without one as it was, with no space at its end.
  // Pass the bare sentence, not a text that already has its remedy: one that begins with “Waiting
  // for ” would get the same advice twice.
  return [sentence, remedyFor(sentence)].filter(Boolean).join(' ')
}
