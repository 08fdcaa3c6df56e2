import { changeFog } from '#model/rules/maps/change-fog.ts'
import { isAllFog } from '#model/rules/maps/fog.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { Button } from '#ui/controls/button.tsx'
import { mayShowPlayers } from './fog-changes.ts'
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
  const { map, scene, isLocked } = desk
  const { vision, ambientLight, fog } = scene
  const back = settingsChange((settings) => ({
    ...settings,
    vision,
    ambientLight,
    fog: { ...settings.fog, enabled: fog.enabled },
  }))
  const takeBack = async () => {
    // Players saw all of a map that had neither, and would again.
    if (await mayShowPlayers({ ...map, tabletop: see.apply(scene) }, scene)) desk.change(back)
  }
  const change = () => {
    if (desk.change(see)) toastWithActions('Players see what their characters do', { undo: () => void takeBack() })
  }
  return (
    <>
      <p className="small">{reason}</p>
      {map.grid && (
        <Button variant="secondary" disabled={isLocked} onClick={change}>
          {label}
        </Button>
      )}
    </>
  )
}
