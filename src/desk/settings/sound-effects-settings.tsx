import { useState } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { playSound, type SoundCue } from '#platform/sound.ts'
import { Button } from '#ui/controls/button.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { VolumeField } from './volume-field.tsx'

const cues: readonly { cue: SoundCue; label: string }[] = [
  { cue: 'coins', label: 'Coins' },
  { cue: 'loot', label: 'Loot' },
  { cue: 'page', label: 'Page turn' },
]

export function SoundEffectsSettings() {
  const { prefs, setPrefs } = usePreferences()
  const [status, setStatus] = useState('')
  async function preview({ cue, label }: (typeof cues)[number]) {
    const isPlaying = await playSound(cue, true)
    setStatus(isPlaying ? `Preview: ${label}` : 'Sound could not play. Check volume or try again.')
  }
  return (
    <div className="grid gap-4">
      <SwitchRow
        label="Enable sound effects"
        hint="Optional feedback on this device. Preview a sound even while effects are off; volume still applies."
        checked={prefs.soundEnabled}
        onChange={(soundEnabled) => setPrefs({ soundEnabled })}
      />
      <VolumeField
        label="Sound volume"
        value={prefs.soundVolume}
        onChange={(soundVolume) => setPrefs({ soundVolume })}
      />
      <div className="flex flex-wrap gap-2">
        {cues.map((each) => (
          <Button key={each.cue} variant="secondary" onClick={() => void preview(each)}>
            Preview {each.label.toLowerCase()}
          </Button>
        ))}
      </div>
      <p role="status" className="small hint empty:hidden">
        {status}
      </p>
    </div>
  )
}
