import { useState } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { playSound, type SoundCue } from '#platform/sound.ts'
import { Button } from '#ui/controls/button.tsx'
import { AudioCredits } from './audio-credits.tsx'
import { MenuAudioSettings } from './menu-audio-settings.tsx'
import { SoundLayer } from './sound-layer.tsx'

const cues: readonly { cue: SoundCue; label: string }[] = [
  { cue: 'coins', label: 'Coins' },
  { cue: 'loot', label: 'Loot' },
  { cue: 'page', label: 'Page turn' },
]

/** All that this device sounds like: its effects, and the music and ambience of its screens. */
export function SoundSettings() {
  return (
    <div className="grid gap-8">
      <SoundEffectsSettings />
      <MenuAudioSettings />
    </div>
  )
}

function SoundEffectsSettings() {
  const { prefs, setPrefs } = usePreferences()
  const [status, setStatus] = useState('')
  async function preview({ cue, label }: (typeof cues)[number]) {
    const isPlaying = await playSound(cue, true)
    setStatus(isPlaying ? `Preview: ${label}` : 'Sound could not play. Check volume or try again.')
  }
  return (
    <fieldset className="grid gap-4">
      <legend className="caps mb-1">Fantasy sound effects</legend>
      <SoundLayer
        label="Enable sound effects"
        isOn={prefs.soundEnabled}
        onSwitch={(soundEnabled) => setPrefs({ soundEnabled })}
        volumeLabel="Sound volume"
        volume={prefs.soundVolume}
        onVolume={(soundVolume) => setPrefs({ soundVolume })}
      />
      <p className="small hint">
        Optional feedback on this device. Preview a sound even while effects are off; volume still applies.
      </p>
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
      <AudioCredits>CC0 sounds by Coinreckoner.</AudioCredits>
    </fieldset>
  )
}
