import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { playSound } from '#platform/sound.ts'
import { RangeField } from '#ui/controls/range-field.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'

const percent = (share: number) => `${Math.round(share * 100)}%`

export function SoundEffectsSettings() {
  const { prefs, setPrefs } = usePreferences()
  return (
    <div className="grid gap-4">
      <SwitchRow
        label="Sound effects"
        hint="Coins, loot and turning pages."
        checked={prefs.soundEnabled}
        onChange={(soundEnabled) => {
          setPrefs({ soundEnabled })
          if (soundEnabled) void playSound('coins', true)
        }}
      />
      {prefs.soundEnabled && (
        <RangeField
          label="Volume"
          min={0}
          max={1}
          step={0.05}
          value={prefs.soundVolume}
          display={percent(prefs.soundVolume)}
          onChange={(soundVolume) => setPrefs({ soundVolume })}
          onCommit={() => void playSound('coins', true)}
        />
      )}
    </div>
  )
}
