const targets = ['shopId', 'locationId', 'listingId', 'npcId'] as const

type EventTargets = { [K in (typeof targets)[number]]?: string }

/** The records that something names, for an event about it to name them too. */
export function eventTargets(record: object): EventTargets {
  const found: EventTargets = {}
  for (const target of targets) {
    const id = (record as Partial<Record<string, unknown>>)[target]
    if (typeof id === 'string' && id) found[target] = id
  }
  return found
}
