/*
 * Finds maps and places by typed text and hands the chosen one to the caller. The query and
 * whether the search is open live in the title bar's control; the entries and the highlighted
 * place live in the search box. Focus drives it: focusing the field fetches the entries and opens
 * the search, typing filters them, and focus leaving the whole box ends it. Choosing a result or
 * searching everything first leaves the field.
 */
import { Search, X } from 'lucide-react'
import { type KeyboardEvent, type PointerEvent, useId, useLayoutEffect, useRef, useState } from 'react'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { searchEverything } from '#shell/palette/early-search.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { bestFirst, matcher } from '#model/base/search.ts'
import type { TitleBarControl } from './use-title-bar.ts'

export interface MapSearchResult {
  key: string
  label: string
  /** What it is: "Map", "Location", "Marker" or the kind of a record. */
  kind: string
  /** Where it is, usually a map's name. */
  context: string
  mapId: string
  /** The id of the record that is shown there. */
  record?: string | undefined
}

const mostResults = 40

/** What holds the text that somebody typed; nothing for spaces. */
export function findOnMaps(entries: readonly MapSearchResult[], query: string): MapSearchResult[] {
  if (query.trim() === '') return []
  const match = matcher(query)
  // The cut comes after the ordering, so what falls away is the end of the ordered list, not of
  // the entries.
  return bestFirst(entries, ({ label, kind, context }) => match(label, kind, context)).slice(0, mostResults)
}

interface MapSearchProps {
  bar: TitleBarControl
  /** Asked when somebody begins to search. */
  results: () => readonly MapSearchResult[]
  selectResult: (result: MapSearchResult) => void
  /** The field waits behind a button, */
  compact: boolean
  /** and lies over the whole title bar. */
  covers: boolean
}

export function MapSearch(props: MapSearchProps) {
  const { bar, compact, covers } = props
  const box = useRef<HTMLDivElement>(null)
  // A compact field with "inn" typed stays after the search closes, so the text remains in view.
  // Where it covers the title bar, it gives way to the button even then.
  const isFieldShown = !compact || bar.searchOpen || (bar.query !== '' && !covers)
  return (
    <div
      ref={box}
      className="map-search"
      data-open={(compact && isFieldShown) || undefined}
      onBlur={({ relatedTarget }) => {
        // React's blur event bubbles, so this also hears focus moving from the field to a button
        // inside, which must not end the search. With no new target, relatedTarget is null and the
        // search is left.
        if (!box.current?.contains(relatedTarget)) bar.leaveSearch()
      }}
    >
      {isFieldShown ? (
        <SearchBox {...props} />
      ) : (
        <IconButton label="Search maps and places" title="Search (/)" aria-keyshortcuts="/" onClick={bar.openSearch}>
          <Search className="ico" aria-hidden />
        </IconButton>
      )}
    </div>
  )
}

function SearchBox({ bar, results, selectResult }: MapSearchProps) {
  const field = useRef<HTMLInputElement>(null)
  const [entries, setEntries] = useState<readonly MapSearchResult[]>([])
  const [index, setIndex] = useState(0)
  const listId = useId()
  // Worked out anew on each render, so it can't drift from the query. With nothing found, current
  // is undefined.
  const found = findOnMaps(entries, bar.query)
  const isListShown = bar.searchOpen && bar.query.trim() !== ''
  const current = found[index]
  // Opening from the button mounts this box with searchOpen set; the focus given here then runs
  // onFocus, which fetches the entries.
  useLayoutEffect(() => {
    if (bar.searchOpen) field.current?.focus()
  }, [bar.searchOpen])

  const leave = () => {
    // A field that kept the focus would fire no focus event at the next opening, and the entries
    // would stay old.
    field.current?.blur()
    bar.closeMenus()
  }
  const select = (result: MapSearchResult) =>
    runWithContextGuard(() => {
      // Leaving happens inside the guarded callback, so the search stays as it is unless the guard
      // runs it.
      leave()
      selectResult(result)
    })
  // On a phone, nothing else on a map leads to the campaign's own search.
  const searchOn = () => {
    leave()
    searchEverything(bar.query.trim())
  }
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      // Keeps handlers further up from acting on the same Escape.
      event.stopPropagation()
      return leave()
    }
    if (event.key === 'Enter' && isListShown) {
      event.preventDefault()
      // Enter without a hit goes on to the search of everything.
      return current ? select(current) : searchOn()
    }
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    // Without results the step below would divide by zero and make the index NaN.
    if (step === undefined || found.length === 0) return undefined
    event.preventDefault()
    // Adding the length keeps the sum from going negative: with 5 results, up from 0 gives (0 - 1
    // + 5) % 5 = 4, and down from 4 gives 10 % 5 = 0.
    return setIndex((index + step + found.length) % found.length)
  }
  return (
    <>
      <span className="search">
        <Search className="ico" aria-hidden />
        <TextInput
          ref={field}
          role="combobox"
          aria-label="Search maps and places"
          aria-expanded={isListShown}
          aria-controls={isListShown ? listId : undefined}
          aria-activedescendant={isListShown && current ? `${listId}-${index}` : undefined}
          aria-autocomplete="list"
          autoComplete="off"
          enterKeyHint="go"
          placeholder="Search maps, places and people"
          value={bar.query}
          onFocus={() => {
            setEntries(results())
            bar.openSearch()
          }}
          onChange={(text) => {
            bar.setQuery(text)
            // A new query gives another list, so the highlight returns to its first result.
            setIndex(0)
          }}
          onKeyDown={press}
        />
        {bar.query !== '' && (
          <IconButton
            label="Clear map search"
            onPointerDown={keepFocusInField}
            onClick={() => {
              bar.setQuery('')
              // Emptying the query removes this button, and a keyboard user's focus would go with
              // it.
              field.current?.focus()
            }}
          >
            <X className="ico" aria-hidden />
          </IconButton>
        )}
      </span>
      {isListShown && (
        <div className="map-found">
          {found.length === 0 && (
            <p role="status" className="small hint">
              No accessible maps or places found.
            </p>
          )}
          <div role="listbox" id={listId} aria-label="Map search results">
            {found.map((result, place) => (
              <button
                key={result.key}
                type="button"
                ref={place === index ? scrollIntoSight : undefined}
                role="option"
                id={`${listId}-${place}`}
                className="map-result"
                aria-selected={place === index}
                tabIndex={-1}
                onPointerDown={keepFocusInField}
                onClick={() => select(result)}
              >
                <strong>{result.label}</strong>
                <small>
                  {result.kind} · {result.context}
                </small>
              </button>
            ))}
          </div>
          <button type="button" className="map-result link" onPointerDown={keepFocusInField} onClick={searchOn}>
            Search everything for “{bar.query.trim()}”
          </button>
        </div>
      )}
    </>
  )
}

/** Safari gives a pressed button no focus: the search would count as left, and be gone before the click. */
const keepFocusInField = (event: PointerEvent) => event.preventDefault()

/**
 * As one constant function, it is called when an option gains or loses the highlight, not on each
 * render; on losing it the option is null. With "nearest", an option already in view doesn't move
 * the list.
 */
const scrollIntoSight = (option: HTMLElement | null) => option?.scrollIntoView({ block: 'nearest' })
