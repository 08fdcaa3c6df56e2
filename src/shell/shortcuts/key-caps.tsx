/*
 * Turns a shortcut's text into key caps, splitting it at spaces into steps and then at "+" into
 * keys. "Mod+K" becomes Ctrl + K, or ⌘ + K on Apple devices.
 */
import { Fragment } from 'react'
import { modifierKey } from './modifier-key.ts'
import './shortcuts.css'

/** Draws the keys of a shortcut: "Ctrl + K", "G then P". */
export function KeyCaps({ keys }: { keys: string }) {
  return (
    <span className="keys">
      {keys.split(' ').map((chord, step) => (
        <Fragment key={step}>
          {step > 0 && ' then '}
          {chord.split('+').map((key, index) => (
            <Fragment key={key}>
              {index > 0 && ' + '}
              <kbd>{key === 'Mod' ? modifierKey() : key}</kbd>
            </Fragment>
          ))}
        </Fragment>
      ))}
    </span>
  )
}
