/*
 * Shows one button that covers the whole opening, with the landscape and the loader inside it. The
 * wording is settled when the screen mounts and stays the same until it goes.
 */
import { useEffect, useRef, useState } from 'react'
import { continuePrompt, readRecents } from '#platform/campaign-recents.ts'
import { LootLoader } from './loot-loader.tsx'
import { OpeningLandscape } from './opening-landscape.tsx'
import './opening.css'

/** The first screen of the application: one press anywhere continues. */
export function OpeningScreen({ onContinue }: { onContinue: () => void }) {
  const button = useRef<HTMLButtonElement>(null)
  const [word] = useState(() => (window.matchMedia('(pointer: coarse)').matches ? 'Tap' : 'Click'))
  const [prompt] = useState(() => continuePrompt(readRecents()))
  useEffect(() => button.current?.focus({ preventScroll: true }), [])
  const press = () => {
    // The second half of a double click would mark the whole next page.
    addEventListener('mousedown', (event) => event.detail > 1 && event.preventDefault(), { once: true })
    // Called after the listener is added: that one sits on the window, so it outlives this screen.
    // The next mousedown uses it up, whether or not it belongs to a double click.
    onContinue()
  }
  // The label replaces the button's content for screen readers, so it has to repeat the prompt.
  const name = `Coinreckoner. ${word} to continue${prompt ? `. ${prompt}` : ''}`
  return (
    <button ref={button} type="button" className="velto-dawn" aria-label={name} onClick={press}>
      <span className="dawn-name">Coinreckoner</span>
      <span className="dawn-scene">
        <OpeningLandscape />
        <LootLoader />
      </span>
      {prompt && <span className="dawn-prompt">{prompt}</span>}
      <span className="dawn-continue">{word.toLowerCase()} to continue</span>
    </button>
  )
}
