/*
 * Shows the options for drawing walls and, beneath them, the segments of the scene with buttons to
 * open, close or remove them. Kind and movement blocking go into the choices store of the desk,
 * from which the wall tool reads them when a segment is drawn, so segments that exist already keep
 * theirs. A tapped wall reaches its row through the pointed store.
 */
import type { MapWall } from '#model/records/world/tabletop-settings.ts'
import { withoutWall } from '#model/rules/maps/drawn-wall.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { settingsChange, withItem } from './scene-changes.ts'
import { RemoveButton, SceneList } from './scene-list.tsx'
import type { ToolDesk } from './scene-tool.ts'
import { SightOffer } from './sight-offer.tsx'
import { useChoices } from './tool-choices.ts'
import { isDoor, toggleWall } from './wall-tool.tsx'

const kinds = [
  { value: 'wall', label: 'Wall' },
  { value: 'door', label: 'Door' },
  { value: 'window', label: 'Window' },
  { value: 'secret-door', label: 'Secret door' },
] as const

export function WallSettings({ desk }: { desk: ToolDesk }) {
  const [{ wall, blocksMovement }, choose] = useChoices(desk.choices)
  return (
    <div className="map-tool-settings">
      <SegmentedControl label="Segment" options={kinds} value={wall} onChange={(kind) => choose({ wall: kind })} />
      <p className="small hint">
        Drag a segment. A tap on a door opens or closes it, a tap on a wall leads to its row.
      </p>
      <CheckboxRow
        label="Also block token movement"
        checked={blocksMovement}
        onChange={(next) => choose({ blocksMovement: next })}
      />
      {desk.scene.vision === 'off' && (
        <SightOffer
          desk={desk}
          reason="Players see through walls while automatic vision is off."
          label="Show players only what the party sees"
        />
      )}
      <WallList desk={desk} isOpen />
    </div>
  )
}

/** While they are drawn, the newest comes first; while everybody plays, doors do. */
export function WallList({ desk, isOpen }: { desk: ToolDesk; isOpen?: boolean }) {
  const { scene, isLocked, pointed } = desk
  const newest = scene.walls.toReversed()
  // Sorting is stable, so within both groups the newest stays first: wall A, door B, wall C and
  // secret door D, stored in that order, are listed as D, B, C, A. Windows count among the walls.
  const walls = isOpen ? newest : newest.toSorted((a, b) => Number(isDoor(b)) - Number(isDoor(a)))
  // Edits the walls of the settings it is given when applied, not the list drawn here, and leaves
  // the other settings as they are. Removing goes by id; bringing back inserts the wall as this
  // row last showed it.
  const change = (next: (walls: readonly MapWall[]) => MapWall[]) =>
    settingsChange((settings) => ({ ...settings, walls: next(settings.walls) }))
  return (
    <SceneList title="Walls & doors" items={walls} pointed={pointed} isOpen={isOpen}>
      {(wall) => (
        <>
          <span>
            {kinds.find(({ value }) => value === wall.kind)?.label} · {wall.open ? 'open' : 'closed'}
          </span>
          <Button variant="secondary" disabled={isLocked} onClick={() => toggleWall(desk, wall)}>
            {wall.open ? 'Close' : 'Open'}
          </Button>
          <RemoveButton
            desk={desk}
            what="Segment"
            away={change((all) => withoutWall(all, wall.id))}
            back={change((all) => withItem(all, wall))}
          />
        </>
      )}
    </SceneList>
  )
}
