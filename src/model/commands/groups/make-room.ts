import { must } from '../../base/refusal.ts'
import type { CommandContext } from '../command-context.ts'
import { draftWorld } from './draft-group.ts'

/** As many as the campaign keeps: an older one that is over makes room for a new one. */
const mostKept = 1000

/** Lets the oldest merged groups go, with what was asked for them, unless some record still needs them. */
export function makeRoomForGroups(context: CommandContext, count: number): void {
  const world = draftWorld(context)
  const { groups = [], groupRequests = [] } = context.before.journal.world ?? {}
  const surplus = groups.length + count - mostKept
  if (surplus <= 0) return
  const needed = neededGroups(context)
  const free = groups.filter(({ id, status }) => status === 'merged' && !needed.has(id)).slice(0, surplus)
  must(free.length === surplus, 'This campaign has as many groups as it can keep.')
  const gone = new Set(free.map(({ id }) => id))
  world.groups = groups.filter(({ id }) => !gone.has(id))
  world.groupRequests = groupRequests.filter(({ groupId }) => !gone.has(groupId))
}

/** The groups that somebody comes back to, that took in another one, or whose way is remembered. */
function neededGroups({ before: { journal } }: CommandContext): ReadonlySet<string | undefined> {
  const { groups = [], groupRequests = [], journeys = [], characterPositions = [] } = journal.world ?? {}
  return new Set([
    ...groups.map(({ mergedInto }) => mergedInto),
    ...groupRequests.flatMap(({ groupId, status }) => (status === 'pending' ? groupId : [])),
    ...journeys.map(({ groupId }) => groupId),
    ...characterPositions.flatMap(({ groupId, downtime }) => [groupId, downtime?.returnGroupId]),
    ...(journal.fleet?.aboard ?? []).map(({ returnGroupId }) => returnGroupId),
  ])
}
