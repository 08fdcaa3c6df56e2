import { changeFog } from '#model/rules/maps/change-fog.ts'
import { isAllFog } from '#model/rules/maps/fog.ts'
import { Button } from '#ui/controls/button.tsx'
import { settingsChange } from './scene-changes.ts'
import type { ToolDesk } from './scene-tool.ts'

interface SightOfferProps {
  desk: ToolDesk
  /** Why what is being drawn makes no difference to players yet. */
  reason: string
  label: string
  isDark?: boolean
}

/** Lets players see by their characters' eyes. Fog over the whole map, as one brought in has it, would leave nothing of that. */
export function SightOffer({ desk, reason, label, isDark }: SightOfferProps) {
  const see = settingsChange((settings) => ({
    ...(isAllFog(settings.fog) ? changeFog(settings, { action: 'disable' }) : settings),
    vision: settings.vision === 'off' ? 'party' : settings.vision,
    ...(isDark && { ambientLight: false }),
  }))
  return (
    <>
      <p className="small">{reason}</p>
      {desk.map.grid && (
        <Button variant="secondary" disabled={desk.isLocked} onClick={() => desk.change(see)}>
          {label}
        </Button>
      )}
    </>
  )
}
