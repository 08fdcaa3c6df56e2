/*
 * Watches the place of each party member and offers, in a message, to send along the tokens that
 * stayed on the old map. An effect compares the places with the previous ones and gathers who
 * moved; once the places have been still for 1.5 seconds, the current table decides whose tokens
 * are left. Pressing the button checks that again before any command runs. The component itself
 * draws nothing.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { toast } from '#platform/toasts.ts'
import { reportFailure, runCommands, tellOutcome } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { sendTokensCommands } from '#model/rules/maps/party-move.ts'
import { takeBackTokens } from '#model/rules/maps/token-placements.ts'
import { type LeftBehind, tokensLeftBehind } from '#model/rules/maps/tokens-left-behind.ts'
import { mapPlaceKey, placeKeyName } from '#model/rules/world/place-keys.ts'
import { groupMembers, partyStandpoints } from '#model/rules/party/group-members.ts'
import { groupPlace } from '#model/rules/party/party-groups.ts'

/** What moves a group may bring its tokens along a moment later. */
const settleMs = 1500

/** However the DM brings a group to another place: says whose tokens stayed where they were, and offers to send them. */
export function LeftTokensOffer() {
  const places = useLedgerValue(placesOfMembers)
  const last = useRef(places)
  // Lives across effect runs, so a second move during the wait starts the timer anew without
  // losing who moved first.
  const moved = useRef(new Set<string>())
  const offer = useEffectEvent(() => {
    const { table } = getSnapshot()
    const left = table ? tokensLeftBehind(table, [...moved.current]) : []
    // Emptied even when nothing was left behind, so that the next move doesn't report these again.
    moved.current.clear()
    for (const each of left) if (table) offerToSend(table, each)
  })
  useEffect(() => {
    const before = last.current
    last.current = places
    // Somebody without an earlier place, on first load or new to the party, hasn't moved. An empty
    // text does count as a place, so setting out on the road is a move.
    for (const [purseId, place] of Object.entries(places ?? {}))
      if (before?.[purseId] !== undefined && before[purseId] !== place) moved.current.add(purseId)
    if (moved.current.size === 0) return undefined
    // Each change of the places cancels the timer and starts it again, as long as anybody is
    // waiting in `moved`.
    const wait = setTimeout(() => offer(), settleMs)
    return () => clearTimeout(wait)
  }, [places])
  return null
}

/** Where each of the party's characters is by its group or ship; an empty text for on the road or nowhere. */
function placesOfMembers(table: CampaignTable): Readonly<Record<string, string>> {
  return Object.fromEntries(
    partyStandpoints(table).flatMap((groupId) => {
      const { position, locationId } = groupPlace(table, groupId)
      // A position wins over a location, so a group that has both counts as on the road.
      const place = position ? '' : (locationId ?? '')
      return groupMembers(table, groupId).map(({ id }) => [id, place])
    }),
  )
}

function offerToSend(table: CampaignTable, { from, to, tokens }: LeftBehind): void {
  // Prefers the character's present name; the token's label serves when no purse matches.
  const names = joinNames(tokens.map(({ entityId, label }) => findById(table.purses, entityId ?? '')?.name ?? label))
  const isOne = tokens.length === 1
  toast.info(`The ${isOne ? 'token' : 'tokens'} of ${names} stayed on ${from.name}`, {
    description: `${isOne ? 'The character is' : 'They are'} in ${placeKeyName(table, mapPlaceKey(table, to.id))} now.`,
    duration: 20_000,
    action: { label: `Send to ${to.name}`, onClick: () => void reportFailure(() => send(tokens, from.id, to.id)) },
  })
}

/** By now, somebody may have moved them. */
async function send(tokens: LeftBehind['tokens'], fromId: string, toId: string): Promise<void> {
  // The message stays for 20 seconds, so the table it was made from may be out of date. Who is
  // left is worked out again, and only for the same pair of maps.
  const { table } = getSnapshot()
  const purseIds = tokens.flatMap(({ entityId }) => entityId ?? [])
  const left = table && tokensLeftBehind(table, purseIds).find(({ from, to }) => from.id === fromId && to.id === toId)
  if (!left) return void toast.info('They have moved meanwhile.')
  const commands = sendTokensCommands(table, left.from, left.to, left.tokens)
  // Without commands there is nothing to run or undo, so this ends here with an error message.
  if (commands.length === 0) return void toast.error(`There is no room on ${left.to.name}.`)
  const undo = () => void reportFailure(() => runCommands(takeBackTokens(commands)))
  // Counts the tokens inside the commands, as one command can place several.
  const count = commands.flatMap(({ place }) => place).length
  tellOutcome(await runCommands(commands), `${countOf(count, 'token')} sent to ${left.to.name}`, { undo })
}
