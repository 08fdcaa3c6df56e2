/*
 * Draws the search dialog and turns a query into a choice. Entries from the campaign, the device's
 * catalog and the fetched encounters are merged, ranked by the query, grouped, and flattened into
 * one list, `shown`. Keyboard and pointer both choose by index in that list, so its order has to
 * be the order on screen. What was typed into EarlySearch beforehand is taken over on the first
 * render.
 */
import { X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { type KeyboardEvent, useEffect, useEffectEvent, useId, useMemo, useRef, useState } from 'react'
import { answers, matcher } from '#model/base/search.ts'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { useRoomLink, useSeat, useTable } from '#ledger/use-ledger.ts'
import { isSecondKey } from '#platform/one-press.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { TextButton } from '#ui/controls/text-button.tsx'
import { useReturnFocus } from '#ui/dialogs/use-return-focus.ts'
import { LookUpLink } from '../open-rules/look-up-link.tsx'
import './command-palette.css'
import { PaletteField, takeEarlyKeys } from './early-search.tsx'
import { paletteEntries } from './palette-entries.ts'
import type { PaletteEntry } from './palette-entry.ts'
import { PaletteResults } from './palette-results.tsx'
import { closePalette, openShortcutsSheet } from './palette-state.ts'
import { groupEntries, rankPaletteEntries } from './rank-entries.ts'

/** Whether something answers all that was asked: a "longsword price" is no price in dollars, and a rope no property. */
function isAnswered(query: string, found: readonly PaletteEntry[]): boolean {
  const match = matcher(query)
  return found.some(({ label, hint, keywords, called }) => {
    const answer = match(label, hint, keywords, called)
    // A match that is merely `answers.within` doesn't count, so the look-up link can stand below a
    // list that isn't empty.
    return answer > 0 && answer !== answers.within
  })
}

/** Finds any screen, action or record by a few letters, and opens it. */
export function CommandPalette({ goTo }: { goTo: (href: string) => void }) {
  const seat = useSeat()
  const table = useTable()
  const { remember, giveBack } = useReturnFocus()
  // The function is passed, not called: it empties what it reads, so a call on a later render
  // would get undefined. Reading while rendering also comes before EarlySearch clears the same
  // variable as it unmounts.
  const [early] = useState(takeEarlyKeys)
  const [query, setQuery] = useState(early?.text ?? '')
  const [chosen, setChosen] = useState(0)
  const field = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const listId = useId()

  const encounters = useEncounterEntries()
  const catalog = useDeviceGoods()?.catalog
  // Typing changes none of these four, so a letter only ranks the entries anew and doesn't build
  // them again.
  const entries = useMemo(
    () => [...paletteEntries(table, seat, catalog), ...encounters],
    [table, seat, catalog, encounters],
  )
  const groups = useMemo(() => groupEntries(rankPaletteEntries(entries, query)), [entries, query])
  const shown = groups.flatMap(([, group]) => group)
  // The entries can shrink under the same query, so the index is clamped. With nothing found it is
  // -1: `shown[-1]` is undefined, and no option is announced as active.
  const active = Math.min(chosen, shown.length - 1)
  const optionId = (index: number) => `${listId}-${index}`

  const search = (text: string) => {
    // A new text means a new order, so the choice and the scroll position both go back to the top.
    setQuery(text)
    setChosen(0)
    list.current?.scrollTo(0, 0)
  }
  const open = ({ href, opens }: PaletteEntry) => {
    // Closing comes first, because `opens` may set the palette state itself: closed afterwards,
    // the shortcuts sheet, for one, would vanish at once.
    closePalette()
    if (opens) opens()
    else goTo(href)
  }
  // An Enter pressed while the palette loaded is carried out here, once, after the first render.
  // Encounters are still being fetched then, so the entry it opens is never one of them. If
  // nothing is found, the palette just stays open.
  const openSent = useEffectEvent(() => {
    const [entry] = shown
    if (early?.isSent && entry) open(entry)
  })
  useEffect(() => openSent(), [])
  const onKeyDown = (event: KeyboardEvent) => {
    const entry = shown[active]
    if (!entry) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      // Adding the length keeps the remainder from going negative: of 5 entries, up from 0 gives
      // (0 - 1 + 5) % 5 = 4, and down from 4 gives 10 % 5 = 0.
      const next = (active + step + shown.length) % shown.length
      setChosen(next)
      // The focus stays in the field, so the browser wouldn't scroll to the option by itself.
      document.getElementById(optionId(next))?.scrollIntoView({ block: 'nearest' })
    } else if (event.key === 'Enter') {
      // Pressed twice on the button for the search, it would open the first entry.
      if (!isSecondKey()) open(entry)
    } else return
    // Only the arrows and Enter get here; otherwise the arrows would move the cursor in the text
    // as well.
    event.preventDefault()
  }

  // What it takes the place of has appeared already.
  const still = early && { animation: 'none' }
  return (
    <Dialog.Root open onOpenChange={closePalette}>
      <Dialog.Portal>
        <Dialog.Overlay className="modal-overlay" style={still} />
        <Dialog.Content
          className="modal-pop palette"
          style={still}
          aria-describedby={undefined}
          onOpenAutoFocus={(event) => {
            // This has to run before the field is focused, while the focus is still where it
            // should return to.
            remember()
            // By itself, the field would have its text selected: the next letter would take the place of those before.
            event.preventDefault()
            field.current?.focus()
            field.current?.setSelectionRange(query.length, query.length)
          }}
          onCloseAutoFocus={giveBack}
        >
          <Dialog.Title className="read-aloud">Search Coinreckoner</Dialog.Title>
          <div className="palette-head">
            <PaletteField
              ref={field}
              role="combobox"
              aria-expanded={shown.length > 0}
              aria-controls={listId}
              aria-autocomplete="list"
              aria-activedescendant={active < 0 ? undefined : optionId(active)}
              value={query}
              onChange={({ currentTarget }) => search(currentTarget.value)}
              onKeyDown={onKeyDown}
            />
            <Dialog.Close className="btn btn--bare btn--square" aria-label="Close">
              <X className="ico" aria-hidden />
            </Dialog.Close>
          </div>
          <div className="palette-list" ref={list}>
            <PaletteResults
              id={listId}
              groups={groups}
              active={shown[active]}
              optionId={(entry) => optionId(shown.indexOf(entry))}
              onPoint={(entry) => setChosen(shown.indexOf(entry))}
              onOpen={open}
            />
            {/* Said once, and not with each further letter. */}
            <p role="status" className="read-aloud">
              {shown.length === 0 && 'Nothing matches.'}
            </p>
            {!isAnswered(query, shown) && (
              <p className="py-5 px-3">
                {shown.length === 0 &&
                  `Nothing matches “${query}”. Try a shorter word, or open Library to browse every record. `}
                <LookUpLink text={query} onClick={closePalette} />
              </p>
            )}
          </div>
          <p className="palette-foot">
            <span className="for-keys">
              <span className="arrow arrow--up">↑</span> <span className="arrow arrow--down">↓</span> to move · Enter to
              open · Esc to close ·
            </span>
            <TextButton onClick={openShortcutsSheet}>Keyboard shortcuts (?)</TextButton>
          </p>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

/** The DM's encounters. The campaign itself lacks them, so they are asked for when the search opens. */
function useEncounterEntries(): readonly PaletteEntry[] {
  const { role } = useSeat()
  const { joined, code = '' } = useRoomLink()
  const place = joined ? code : 'device'
  const [entries, setEntries] = useState<readonly PaletteEntry[]>([])
  useEffect(() => {
    if (role !== 'dm') return undefined
    // What whileWanted returns becomes the effect's cleanup, so it runs when the role or the place
    // changes and when the palette closes.
    return whileWanted(
      () => encounterRequest('encounters', { code: place }),
      ({ encounters }) => setEntries(encounters.filter(({ code: kept }) => kept === place).map(encounterEntry)),
      // Without a connection, a room's encounters are found in their own list once it is back.
      () => {},
    )
  }, [role, place])
  return entries
}

/**
 * The prefix sets these ids apart from those of other entries, as they serve as React keys. Only
 * the address needs the id encoded: "a b" becomes "a%20b".
 */
const encounterEntry = ({ id, name }: { id: string; name: string }): PaletteEntry => ({
  id: `encounter:${id}`,
  group: 'Records',
  label: name,
  hint: 'Encounter',
  href: `/encounters?encounter=${encodeURIComponent(id)}`,
  keywords: 'fight battle',
})
