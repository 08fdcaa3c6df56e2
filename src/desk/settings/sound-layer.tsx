/*
 * Pairs a switch with a volume slider and leaves the state to its parent, turning the stored
 * fraction into a percentage for display and back again on change.
 */
import { RangeField } from '#ui/controls/range-field.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'

interface SoundLayerProps {
  /** Names the switch. */
  label: string
  isOn: boolean
  onSwitch: (isOn: boolean) => void
  volumeLabel: string
  /** From 0 to 1; the user chooses whole percentages. */
  volume: number
  onVolume: (volume: number) => void
}

/** Whether something sounds, and beside it how loud. */
export function SoundLayer({ label, isOn, onSwitch, volumeLabel, volume, onVolume }: SoundLayerProps) {
  // Rounding hides floating-point remainders: 0.29 * 100 gives 28.999999999999996, which shows as
  // 29%. Choosing 29 hands back 0.29.
  const percent = Math.round(volume * 100)
  return (
    <div className="grid grid-cols-[repeat(auto-fit,minmax(min(15rem,100%),1fr))] items-center gap-x-8 border-b border-line pb-2">
      <SwitchRow label={label} checked={isOn} onChange={onSwitch} />
      <RangeField
        label={volumeLabel}
        min={0}
        max={100}
        step={1}
        value={percent}
        display={`${percent}%`}
        onChange={(chosen) => onVolume(chosen / 100)}
      />
    </div>
  )
}
