/*
 * Renders the grouped entries as a listbox whose choice lives in the parent. Each option gets its
 * DOM id from `optionId`, so that the search field can name the active one, and it reports pointer
 * moves and clicks back through `onPoint` and `onOpen`. Nothing is kept here.
 */
import { Fragment } from 'react'
import { KeyCaps } from '../shortcuts/key-caps.tsx'
import { keysTo } from '../shortcuts/shortcuts.ts'
import type { PaletteEntry, PaletteGroup } from './palette-entry.ts'

interface PaletteResultsProps {
  id: string
  groups: readonly [PaletteGroup, PaletteEntry[]][]
  /**
   * Compared by identity, so it must be the very object that stands in `groups`; undefined marks
   * no option as selected.
   */
  active: PaletteEntry | undefined
  optionId: (entry: PaletteEntry) => string
  onPoint: (entry: PaletteEntry) => void
  onOpen: (entry: PaletteEntry) => void
}

/** What was found, by group. The focus stays in the search field. */
export function PaletteResults({ id, groups, active, optionId, onPoint, onOpen }: PaletteResultsProps) {
  return (
    <div role="listbox" id={id} aria-label="Results">
      {groups.map(([name, entries]) => (
        <div key={name} role="group" aria-labelledby={`${id}-${name}`}>
          <p className="caps" id={`${id}-${name}`}>
            {name}
          </p>
          {entries.map((entry) => {
            // Looked up by address, so an entry shows key caps only if keysTo knows its href.
            const keys = keysTo(entry.href)
            return (
              <button
                key={entry.id}
                type="button"
                role="option"
                tabIndex={-1}
                id={optionId(entry)}
                className="palette-option"
                aria-selected={entry === active}
                onPointerMove={() => entry !== active && onPoint(entry)}
                // The focus stays with the text, or a phone would fold its keyboard and scroll.
                onPointerDown={(event) => event.preventDefault()}
                onClick={() => onOpen(entry)}
              >
                <span className="font-semibold text-left">{entry.label}</span>
                <Hint text={entry.hint} />
                {keys && <KeyCaps keys={keys} />}
              </button>
            )
          })}
        </div>
      ))}
    </div>
  )
}

/** The fonts lack arrows, so they are drawn. */
function Hint({ text }: { text: string }) {
  // 'Party → Add loot' splits into 'Party ' and ' Add loot', with an arrow put before each part
  // but the first. A hint without an arrow stays one part.
  return (
    <small>
      {text.split('→').map((part, index) => (
        <Fragment key={part}>
          {index > 0 && <span className="arrow">→</span>}
          {part}
        </Fragment>
      ))}
    </small>
  )
}
