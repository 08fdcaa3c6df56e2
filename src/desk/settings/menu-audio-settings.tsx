/*
 * Switches the menu's music and ambience on and off, sets their volume, and lets the user start
 * the sound by hand. Switches and volumes live in the device's preferences; the playing itself is
 * left to sceneAudio, which is asked to unlock from a press. Only the outcome of the start button
 * is kept here, as a status text.
 */
import { useState } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { sceneAudio } from '#shell/ambience/device-scene-audio.ts'
import { Button } from '#ui/controls/button.tsx'
import { AudioCredits } from './audio-credits.tsx'
import { SoundLayer } from './sound-layer.tsx'

/**
 * Each row ties a label to the two preferences of its layer, so that switch and slider can't be
 * mixed up between layers.
 */
const layers = [
  { label: 'Menu music', enabled: 'musicEnabled', volume: 'musicVolume' },
  { label: 'Ambient sound', enabled: 'ambienceEnabled', volume: 'ambienceVolume' },
] as const

export function MenuAudioSettings() {
  const { prefs, setPrefs } = usePreferences()
  const [status, setStatus] = useState('')
  // The text appears only once unlock has answered, and its answer picks between ready and failed.
  // Until the first press the status is empty and hidden.
  async function resume() {
    setStatus(
      (await sceneAudio.unlock())
        ? 'Menu audio ready. Enabled layers play at their chosen volume in submenus.'
        : 'Audio could not start. Check your device volume, then try again.',
    )
  }
  return (
    <fieldset className="grid gap-4">
      <legend className="caps mb-1">Menu music &amp; ambience</legend>
      {layers.map(({ label, enabled, volume }) => (
        <SoundLayer
          key={label}
          label={`Enable ${label.toLowerCase()}`}
          isOn={prefs[enabled]}
          onSwitch={(isOn) => {
            // Switching off only stores the preference. The start button stays usable until both
            // layers are off.
            setPrefs({ [enabled]: isOn })
            // Only now, while the user presses something, may the page begin to sound.
            if (isOn) void sceneAudio.unlock(true)
          }}
          volumeLabel={`${label} volume`}
          volume={prefs[volume]}
          onVolume={(level) => setPrefs({ [volume]: level })}
        />
      ))}
      <p className="small hint">
        Music and atmosphere follow the submenu scenes, including day and night outdoor sounds. Saved on this device.
        Pauses in background tabs and outside these menus.
      </p>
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
