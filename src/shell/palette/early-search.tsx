import { Search, X } from 'lucide-react'
import { type ComponentPropsWithRef, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useSeat } from '#ledger/use-ledger.ts'
import { focusedElement } from '#platform/dialogs.ts'
import './command-palette.css'
import { isSecondKey } from '#platform/one-press.ts'
import { openPalette } from './palette-state.ts'

interface EarlyKeys {
  text: string
  /** Enter was pressed: the first entry that is found is meant. */
  isSent: boolean
}

let early: EarlyKeys | undefined

/** What was typed before the palette was there, if it had to load. */
export function takeEarlyKeys(): EarlyKeys | undefined {
  const taken = early
  early = undefined
  return taken
}

/** Goes on in the palette with what somebody typed in a search that knows less. */
export function searchEverything(text: string): void {
  early = { text, isSent: false }
  openPalette()
}

/** Stands in the palette's place while that loads: people type on right after the keys that open it. */
export function EarlySearch({ onClose }: { onClose: () => void }) {
  const field = useRef<HTMLInputElement>(null)
  const [text] = useState(() => early?.text ?? '')
  useLayoutEffect(() => {
    early = { text, isSent: false }
    const opener = focusedElement()
    field.current?.focus()
    // The palette, too, gives the focus back to where it was.
    return () => {
      opener?.focus()
      // The palette has taken it already, or was closed before it came.
      early = undefined
    }
  }, [text])
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && early) early.isSent ||= !isSecondKey()
    // The page below can't be reached.
    else if (event.key !== 'Tab') return
    event.preventDefault()
  }
  return createPortal(
    <>
      {/* It takes no press: the second half of a hasty double one would close what the first has opened. */}
      <div className="modal-overlay" />
      <div role="dialog" aria-modal aria-label="Search Coinreckoner" className="modal-pop palette">
        <div className="palette-head">
          <PaletteField
            ref={field}
            defaultValue={text}
            onKeyDown={onKeyDown}
            onChange={({ currentTarget }) => {
              early = { text: currentTarget.value, isSent: false }
            }}
          />
          <button type="button" className="btn btn--bare btn--square" aria-label="Close" onClick={onClose}>
            <X className="ico" aria-hidden />
          </button>
        </div>
      </div>
    </>,
    document.body,
  )
}

/** Where one types what to look for. */
export function PaletteField(props: ComponentPropsWithRef<'input'>) {
  const isDm = useSeat().role === 'dm'
  return (
    <>
      <Search className="ico" aria-hidden />
      <input
        aria-label="Search screens, records and actions"
        autoComplete="off"
        spellCheck={false}
        enterKeyHint="go"
        placeholder={`Search screens, characters, shops${isDm ? ', actions' : ''}…`}
        {...props}
      />
    </>
  )
}
