/*
 * Explains one character's standing towards a ship in port. A single read of the campaign gathers
 * the facts, and the checks after it pick at most one message, in a fixed order: not at the port,
 * shut out of the party's ship, or landing apart from the party. The DM gets links to where each
 * is changed.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { canAccessPropertyStorage } from '#model/rules/estates/storage-access.ts'
import { landingGroup } from '#model/rules/fleet/board-ship.ts'
import { isAtShip } from '#model/rules/fleet/ship-presence.ts'
import { isInParty, isPlayerCharacter, storedPlacement } from '#model/rules/party/character-placement.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { TextLink } from '#shell/links/text-link.tsx'

interface WhereaboutsProps {
  holding: Holding
  name: string
  purseId: string
}

/** Tells what is in the way of somebody who boards or lands, or what comes of it, and where that is changed. */
export function Whereabouts({ holding, name, purseId }: WhereaboutsProps) {
  const isDm = useSeat().role === 'dm'
  // Gives nothing for a ship without a location, as there is no port to speak of. Being shut out
  // takes a player character outside the party, a ship held by a party purse, and no access to its
  // storage. That access is asked for as a player holding just this purse, so the reader's own
  // rights don't count.
  const known = useLedgerValue((table) => {
    const port = holding.locationId
    if (!port) return undefined
    const entry = readFleet(table.journal.fleet).aboard.find((one) => one.purseId === purseId)
    const purse = findById(table.purses, purseId)
    const operations = readPropertyOperations(table.journal.propertyOperations)
    return {
      port: locationLabel(readMarket(table.journal.market), port),
      isHere: isAtShip(table, holding, purseId),
      // A group that went aboard as one lands as one.
      staysApart:
        entry?.returnInParty === true &&
        !storedPlacement(table, purseId)?.inParty &&
        landingGroup(table, entry, port) === undefined,
      isShutOut:
        purse !== undefined &&
        isPlayerCharacter(table, purse) &&
        !isInParty(table, purse) &&
        findById(table.purses, holding.purseId)?.kind === 'party' &&
        !canAccessPropertyStorage(table, operations, holding.id, { role: 'player', purseIds: [purseId] }),
      placesHref: isPartySplit(table) ? '/party' : '/market',
    }
  })
  // A player whose character is at the ship sees nothing here; the two later messages are for the
  // DM alone.
  if (!known || (!isDm && known.isHere)) return null
  const { port, isHere, staysApart, isShutOut, placesHref } = known
  if (!isHere)
    return (
      <p className="small">
        {name} isn’t at {port}.{' '}
        {isDm ? <TextLink href={placesHref}>Say where the party is</TextLink> : 'The DM says where the party is.'}
      </p>
    )
  if (isShutOut)
    return (
      <p className="small">
        {name} isn’t in the party, and neither sees nor sails its ship. Ashore, let them{' '}
        <TextLink href="/party">join a group of it</TextLink> before they board.
      </p>
    )
  // Reached only when the character is here and not shut out, so those messages take precedence
  // over this one.
  if (!staysApart) return null
  return (
    <p className="small">
      The others are elsewhere: whoever lands here leaves the party. <TextLink href="/party">Split the party</TextLink>{' '}
      afterwards, and they are a group of it here.
    </p>
  )
}
