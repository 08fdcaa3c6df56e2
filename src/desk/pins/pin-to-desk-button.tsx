import { Pin, PinOff } from 'lucide-react'
import { toast } from '#platform/toasts.ts'
import type { FeatureId } from '#shell/links/feature-registry.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { deskDestinations } from './desk-destinations.ts'
import { isPinned, normalizeDeskPins, pinDestination, unpinDestination } from './desk-pins.ts'
import { pinsChangedEvent, useDeskPins } from './use-desk-pins.ts'

/** Lets the DM keep a feature at hand on the Desk. */
export function PinToDeskButton({ feature }: { feature: FeatureId }) {
  const { identity, items, loaded, save } = useDeskPins()
  const { isBusy: isSaving, report } = useAction()
  const destination = deskDestinations().find(({ id }) => id === feature)
  if (!loaded || !identity || !destination) return null
  // Pins that were never saved are the default ones, of which only the last makes room.
  const pins = normalizeDeskPins(items, 'dm')
  const isOn = isPinned(pins, feature)

  async function toggle({ label }: { label: string }) {
    const isSaved = await report(async () => {
      const next = (isOn ? unpinDestination : pinDestination)(pins, feature, 'dm')
      await save(next)
      const gone = isOn ? undefined : pins.find((pin) => !isPinned(next, pin.destination))
      const done = isOn ? 'unpinned from' : 'pinned to'
      toast.success(`${label} ${done} the Desk${gone ? `; it replaced ${gone.label}` : ''}.`)
    }, 'Could not change your Desk pins.')
    // They may have been changed on another device: the next press starts from what is there now.
    if (!isSaved) window.dispatchEvent(new Event(pinsChangedEvent))
  }
  const Icon = isOn ? PinOff : Pin
  return (
    <Button
      variant="secondary"
      className="as-icon pin-desk"
      aria-pressed={isOn}
      disabled={isSaving}
      onClick={() => void toggle(destination)}
    >
      <Icon className="ico" aria-hidden />
      <span>{isOn ? 'Pinned to Desk' : 'Pin to Desk'}</span>
    </Button>
  )
}
