/*
 * Gives one list of player requests in the campaign's world, picked by its key, the same handling.
 * Checks read the table from before the command and writes go to the draft, so a request added in
 * a command can't be opened within it. Withdrawing goes through decide and decide through change,
 * so both leave the time of the decision on the request.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { WorldState } from '../../records/world/world-state.ts'
import type { CommandContext } from '../command-context.ts'
import { draftWorld } from './draft-group.ts'

type Kind = 'groupRequests' | 'zoneRequests' | 'moveRequests'

interface PlayerRequest {
  id: string
  purseId: string
  status: string
  decidedAt?: number | undefined
}

const isOpen = ({ status }: PlayerRequest) => status === 'pending' || status === 'open'

/** What players ask for before they go somewhere. Once decided, it stays in its list while there is room. */
export function playerRequests<Request extends PlayerRequest>(kind: Kind, mostKept: number, called = 'request') {
  // A missing world or list reads as a new empty array that belongs to nothing, so add creates the
  // list before it pushes.
  const listOf = (world: WorldState | undefined) => (world?.[kind] ?? []) as PlayerRequest[] as Request[]

  function open({ before }: CommandContext, requestId: string): Request {
    const request = findById(listOf(before.journal.world), requestId) ?? refuse('This request no longer exists.')
    must(isOpen(request), 'This request is already decided.')
    return request
  }

  function change(context: CommandContext, requestId: string, fields: Partial<Request>): void {
    // For an id that isn't in the draft the fields land on a throwaway object: nothing changes and
    // nothing is thrown.
    Object.assign(findById(listOf(draftWorld(context)), requestId) ?? {}, fields)
  }

  function decide(context: CommandContext, requestId: string, outcome: Partial<Request>): void {
    change(context, requestId, { ...outcome, decidedAt: context.now })
  }

  function add(context: CommandContext, request: Request): void {
    const known = listOf(context.before.journal.world)
    const oldest = known.findIndex((one) => !isOpen(one))
    const world = draftWorld(context)
    world[kind] ??= []
    // Only a decided request makes room: with mostKept 3, open, withdrawn, open loses index 1, but
    // three open ones grow to four. The index comes from the earlier list, so the draft must not
    // have lost entries before this.
    if (known.length >= mostKept && oldest >= 0) listOf(world).splice(oldest, 1)
    listOf(world).push(request)
  }

  function withdraw(context: CommandContext, requestId: string): Request {
    const request = open(context, requestId)
    must(context.owns(request.purseId), `Only the player who asked (or the DM) can withdraw this ${called}.`)
    decide(context, requestId, { status: 'withdrawn' } as Partial<Request>)
    return request
  }

  return { open, add, change, decide, withdraw }
}
