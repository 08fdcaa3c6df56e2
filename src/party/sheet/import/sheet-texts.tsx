import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { sheetTexts } from '#model/rules/characters/sheet-changes.ts'
import './import.css'

export type Line = readonly [label: string, text: string]

/** All that a sheet says, to be read through. */
export function SheetTexts({ sheet }: { sheet: CharacterSheet }) {
  return <Lines className="import-texts" lines={sheetTexts(sheet)} />
}

function isLong(text: string): boolean {
  return text.length > 240 || text.split('\n').length > 7
}

/** Those that say something. */
export function Lines({ className, lines }: { className: string; lines: readonly Line[] }) {
  return (
    <dl className={className}>
      {lines.map(
        ([label, text]) =>
          text && (
            <div key={label}>
              <dt>{label}</dt>
              {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- long texts scroll, by keyboard too */}
              <dd tabIndex={isLong(text) ? 0 : undefined}>{text}</dd>
            </div>
          ),
      )}
    </dl>
  )
}
