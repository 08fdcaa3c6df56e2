/*
 * Renders the side panel shown while the party is being set down: who comes along, how they stand,
 * and whether this becomes the default. It keeps no state of its own. The formation is read from
 * the store in `group.placing` and changed through `form`, so a change made elsewhere, such as by
 * the wheel over the map, shows here too. Ticks and the default choice belong to the caller and
 * travel down as props and back up through callbacks.
 */
import { RotateCw } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { defaultFormation, mostSpacing } from '#model/rules/maps/formation.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { Stepper } from '#ui/controls/stepper.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import type { Toolbox } from '../tools/toolbox.ts'
import { turned } from '../tools/use-group-tools.ts'
import { MemberList } from './member-list.tsx'
import type { PartyMember } from './party-members.ts'

interface PlacePartyPanelProps {
  group: Toolbox['group']
  /**
   * Already settled by the caller from the DM's tick or the member's own preset, so the list only
   * has to show it.
   */
  rows: readonly (PartyMember & { isTicked: boolean })[]
  tick: (purseId: string, on: boolean) => void
  makeDefault: boolean
  setMakeDefault: (on: boolean) => void
}

/**
 * The keys are the values written into the formation as its shape; the words are only what the
 * control shows.
 */
const shapes = { cluster: 'Cluster', line: 'Line', circle: 'Circle' }

/** Who is set down, and how they stand. */
export function PlacePartyPanel({ group, rows, tick, makeDefault, setMakeDefault }: PlacePartyPanelProps) {
  const { placing, form, stop } = group
  // Without a placement the shared default object stands in. It must be the same object on each
  // read: a new one made here would look like a changed snapshot to React and set off render after
  // render.
  const formation = useSyncExternalStore(placing.subscribe, () => placing.read()?.formation ?? defaultFormation)
  const { shape, spacing, rotation } = formation
  return (
    <SidePanel title="Place party" closeLabel="Close Place party" onClose={stop}>
      <p className="small hint">
        The map shows where everybody would stand. Press a square to place them there. One action, with Undo.
      </p>
      <MemberList label="Characters to place" rows={rows} tick={tick} />
      <div className="map-formation">
        <SegmentedControl
          label="Formation"
          value={shape}
          options={shapes}
          onChange={(value) => form(() => ({ shape: value }))}
        />
        <div>
          <span className="label">Spacing</span>
          <Stepper
            value={spacing}
            max={mostSpacing}
            less="Less spacing"
            more="More spacing"
            unit={spacing === 1 ? 'square' : 'squares'}
            onChange={(value) => form(() => ({ spacing: value }))}
          />
          <span className="small hint">Alt+wheel</span>
        </div>
        <Button
          variant="secondary"
          aria-label={`Rotate (now ${rotation}°)`}
          aria-keyshortcuts="R"
          onClick={() => form(turned)}
        >
          <RotateCw className="ico" aria-hidden />
          Rotate
          <kbd aria-hidden data-keys="R" />
        </Button>
      </div>
      <CheckboxRow label="Make this the party’s default" checked={makeDefault} onChange={setMakeDefault} />
    </SidePanel>
  )
}
