import { FoldSection } from '#ui/controls/fold-section.tsx'
import { AreaList } from './area-tool.tsx'
import { FogActions } from './fog-settings.tsx'
import { LightList } from './light-tool.tsx'
import type { ToolDesk } from './scene-tool.ts'
import { WallList } from './wall-tool.tsx'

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
