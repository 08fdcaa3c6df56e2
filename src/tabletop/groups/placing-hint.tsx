/*
 * Words the status line over the map while a group is being set down, and renders nothing when
 * there is no placement. The placement tells how many tokens there are and in which shape, the
 * plan where they would land and whether they fit. Both are boiled down to one string inside the
 * store snapshot, so React renders again only when the words differ.
 */
import { useSyncExternalStore } from 'react'
import type { PlacementPlan } from '#model/rules/maps/formation.ts'
import type { Placement } from '../tools/placement.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import './groups.css'

/** How the group would stand where the pointer is. */
export function PlacingHint({ group: { placing, plan } }: { group: Toolbox['group'] }) {
  const text = useSyncExternalStore(placing.subscribe, () => placingText(placing.read(), plan.read()))
  if (!text) return null
  return (
    <p role="status" className="map-placing">
      {text} · <strong>Press a square to place</strong>
    </p>
  )
}

function placingText(placement: Placement | undefined, plan: PlacementPlan | undefined): string {
  if (!placement) return ''
  const { tokens, mode, formation } = placement
  const shape = mode === 'formation' ? formation.shape : mode
  if (!plan || plan.tokens.length === 0) return `Placing ${tokens.length} · ${shape} `
  // The plan counts squares from 0 and the reader from 1: tokens in columns 4, 5 and 6 are
  // announced at column 5. The check above keeps out an empty list, for which `Math.min` would
  // give Infinity.
  const first = (squares: number[]) => Math.min(...squares) + 1
  const column = first(plan.tokens.map((token) => token.column))
  const row = first(plan.tokens.map((token) => token.row))
  const text = `Placing ${tokens.length} at column ${column}, row ${row} · ${shape}`
  // A group that keeps its shape goes wherever it is put, also onto others.
  return mode === 'formation' ? `${text} · ${roomText(plan)}` : text
}

/**
 * Missing room outweighs moved tokens: with 2 displaced and 1 unplaced the text is only "no room
 * for 1".
 */
function roomText({ displaced, unplaced }: PlacementPlan): string {
  if (unplaced > 0) return `no room for ${unplaced}`
  return displaced > 0 ? `${displaced} moved to free squares` : 'all squares free'
}
