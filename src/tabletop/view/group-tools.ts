/*
 * Builds two rail buttons from the state and actions passed in. Nothing is kept here, so whether a
 * button shows as expanded is as current as the input it was last built from.
 */
import { SearchCheck, UsersRound } from 'lucide-react'
import type { RailTool } from '../frame/map-rail.tsx'
import type { PartyPlacement } from '../groups/use-party-placement.tsx'
import type { Panels } from './use-panels.ts'
import type { ViewActions } from './use-view-actions.ts'

interface GroupToolsInput {
  partyPlacement: PartyPlacement
  panels: Panels
  actions: ViewActions
}

/** The DM's tool that sets the party down. */
export function partyTool({ partyPlacement, actions }: GroupToolsInput): RailTool {
  return {
    id: 'place-party',
    group: 'Combat',
    label: 'Place party',
    shortcut: '⇧A',
    keys: 'Shift+A',
    icon: UsersRound,
    expanded: partyPlacement.isRunning,
    onClick: actions.toggleParty,
  }
}

/** What tells of the tokens: the DM changes them there, too. */
export function inspectorTool({ panels, actions }: GroupToolsInput, isDm: boolean): RailTool {
  // A player's entry carries no shortcut or keys at all, and sits in another group than the DM's.
  return {
    id: 'inspector',
    ...(isDm
      ? { group: 'Objects', label: 'Objects & inspector', shortcut: '⇧O', keys: 'Shift+O' }
      : { group: 'View', label: 'Inspector' }),
    icon: SearchCheck,
    expanded: panels.open === 'inspector',
    controls: 'map-inspector',
    // Wrapped so that inspect gets no arguments, whatever the rail passes to onClick.
    onClick: () => actions.inspect(),
  }
}
