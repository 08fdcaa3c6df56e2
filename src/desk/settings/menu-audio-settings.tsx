import { useState } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { sceneAudio } from '#shell/ambience/device-scene-audio.ts'
import { Button } from '#ui/controls/button.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { AudioCredits } from './audio-credits.tsx'
import { VolumeField } from './volume-field.tsx'

const layers = [
  { label: 'Menu music', enabled: 'musicEnabled', volume: 'musicVolume' },
  { label: 'Ambient sound', enabled: 'ambienceEnabled', volume: 'ambienceVolume' },
] as const

export function MenuAudioSettings() {
  const { prefs, setPrefs } = usePreferences()
  const [status, setStatus] = useState('')
  async function resume() {
    setStatus(
      (await sceneAudio.unlock())
        ? 'Menu audio ready. Enabled layers play at their chosen volume in submenus.'
        : 'Audio could not start. Check your device volume, then try again.',
    )
  }
  return (
    <fieldset className="grid gap-4">
      <legend className="subheading mb-1">Menu music &amp; ambience</legend>
      <p className="small hint">
        Music and atmosphere follow the submenu scenes, including day and night outdoor sounds. Saved on this device.
        Pauses in background tabs and outside these menus.
      </p>
      {layers.map(({ label, enabled, volume }) => (
        <div key={label} className="grid gap-2">
          <SwitchRow
            label={`Enable ${label.toLowerCase()}`}
            checked={prefs[enabled]}
            onChange={(isOn) => {
              setPrefs({ [enabled]: isOn })
              // Only now, while the user presses something, may the page begin to sound.
              if (isOn) void sceneAudio.unlock(true)
            }}
          />
          <VolumeField
            label={`${label} volume`}
            value={prefs[volume]}
            onChange={(level) => setPrefs({ [volume]: level })}
          />
        </div>
      ))}
      <Button
        variant="secondary"
        className="justify-self-start"
        disabled={!prefs.musicEnabled && !prefs.ambienceEnabled}
        onClick={() => void resume()}
      >
        Start / resume menu audio
      </Button>
      <p role="status" className="small hint empty:hidden">
        {status}
      </p>
      <AudioCredits>Free licensed music and ambience.</AudioCredits>
    </fieldset>
  )
}
