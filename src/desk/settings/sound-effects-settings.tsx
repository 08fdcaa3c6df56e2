/*
 * Puts the device's sound preferences in two fieldsets, one for short effects and one for menu
 * music and ambience. Switches and volumes go straight to the preferences, while each fieldset
 * keeps a status line of its own for the outcome of its buttons. Effects are previewed through
 * `playSound`; the menu layers depend on `sceneAudio.unlock`, which is called from a press because
 * browsers hold back sound until the user acts.
 */
import { useState } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { playSound, type SoundCue } from '#platform/sound.ts'
import { sceneAudio } from '#shell/ambience/device-scene-audio.ts'
import { Button } from '#ui/controls/button.tsx'
import { AudioCredits } from './audio-credits.tsx'
import { SoundLayer } from './sound-layer.tsx'

/**
 * Each entry becomes one preview button; its label is used in lower case on the button and as
 * written in the status.
 */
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
    // The answer tells whether the sound really played, so the status can report silence instead
    // of claiming a preview.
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

/**
 * Each layer names the two preferences it controls. `as const` keeps these names as literal types,
 * so `prefs[enabled]` is known to be a switch and `prefs[volume]` a number.
 */
const layers = [
  { label: 'Menu music', enabled: 'musicEnabled', volume: 'musicVolume' },
  { label: 'Ambient sound', enabled: 'ambienceEnabled', volume: 'ambienceVolume' },
] as const

function MenuAudioSettings() {
  const { prefs, setPrefs } = usePreferences()
  const [status, setStatus] = useState('')
  // Starts audio again for layers that are already switched on, when no switch is being pressed.
  // The button is disabled while both layers are off, since nothing could sound then.
  async function resume() {
    // `unlock` answers whether audio may play, and the status follows that answer.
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
            // The computed key changes this layer alone: for Menu music it is `{ musicEnabled:
            // true }`. Switching a layer off needs no unlocking.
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
