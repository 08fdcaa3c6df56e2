/*
 * Stacks the fog actions, with named undo and redo buttons, above the lists of walls, lights and
 * areas, handing the same desk to all of them so that they show and change one scene.
 */
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { AreaList } from './area-settings.tsx'
import { FogActions } from './fog-settings.tsx'
import { LightList } from './light-settings.tsx'
import type { ToolDesk } from './scene-tool.ts'
import { WallList } from './wall-settings.tsx'

/** What hides and lights a map, for the DM's settings. */
export function Exploration({ desk }: { desk: ToolDesk }) {
  return (
    <>
      <FoldSection title="Exploration & lighting" defaultOpen>
        <FogActions desk={desk} hasSteps />
      </FoldSection>
      <WallList desk={desk} />
      <LightList desk={desk} />
      <AreaList desk={desk} />
    </>
  )
}
