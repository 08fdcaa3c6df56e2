/** What a player's own device leaves to the DM's: without a room, the two would disagree about it. */
const leftToDm: readonly (readonly [kinds: RegExp, sentence: string])[] = [
  [/^loot-/, 'The treasure pool is read-only on a player link. Ask the DM to mark claims at the table.'],
  [
    /^(?:item-attune|attunement-limit)$/,
    "Attunement is tracked on the DM's device or in a shared room. Ask the DM to mark it.",
  ],
  [
    /^(?:item-use|item-recharge)$/,
    "Item uses are tracked on the DM's device or in a shared room. Ask the DM to mark the use.",
  ],
  [
    /^favor-(?:entry|request|withdraw|decision|purchase)$/,
    "Favor requests go to the DM's device or a shared room. Ask the DM to record it.",
  ],
]

export function playerLinkRefusal(kind: string): string | undefined {
  return leftToDm.find(([kinds]) => kinds.test(kind))?.[1]
}
