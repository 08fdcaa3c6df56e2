/*
 * Searches the open rules by name, edition and section, and shows one page of entries as cards.
 * The form fields are local state; the hook holds the last query asked and its answer, and
 * comparing the two tells whether what is shown still fits the form. A name in the page's address
 * fills the form and starts a walk from section to section: an effect asks, the next render judges
 * the answer, and an empty one moves the walk on. Access is checked per section, both before
 * asking and while walking. With `onSelect` the address is ignored and just ownable sections are
 * offered.
 */
import { useLocation } from '@tanstack/react-router'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { Open5eEdition, Open5eKind } from '#contract/open-rules/open5e-search.ts'
import { useReferenceAccess } from '#ledger/use-reference-access.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { Option } from '#model/records/option-lists.ts'
import { referenceSectionFor } from '#model/rules/library/reference-access.ts'
import { openRules } from '#platform/open-rules.ts'
import { useChanged } from '#platform/use-changed.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { hideScreenKeyboard } from '#ui/hide-screen-keyboard.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { isGood, open5eYear } from './open5e-catalog-item.ts'
import { Open5eEntryCard } from './open5e-entry-card.tsx'
import './open5e.css'
import { useOpen5eSearch } from './use-open5e-search.ts'

const editions: readonly Option<Open5eEdition>[] = [
  { value: 'srd-2014', label: '2014 · SRD 5.1' },
  { value: 'srd-2024', label: '2024 · SRD 5.2' },
]

/**
 * Besides filling the menu, this is the list of sections an address may name: a `kind` that is not
 * in it counts as not given.
 */
const sections: readonly Option<Open5eKind>[] = [
  { value: 'creatures', label: 'Creatures' },
  { value: 'items', label: 'Equipment' },
  { value: 'magicitems', label: 'Magic items' },
  { value: 'spells', label: 'Spells' },
  { value: 'conditions', label: 'Conditions' },
]

/** Where a name is looked for whose section nobody knows. A necklace of fireballs is worth less than the spell. */
const lookUpOrder: readonly Open5eKind[] = ['items', 'spells', 'creatures', 'magicitems', 'conditions']

interface Open5eBrowserProps {
  /** Chooses an item for the caller, which is then saved nowhere else. */
  onSelect?: (item: CatalogItem) => void
}

/** Looks things up in the open rules. */
export function Open5eBrowser({ onSelect }: Open5eBrowserProps) {
  const { role } = useSeat()
  const { ready, access } = useReferenceAccess()
  // Equipment is a section that can be owned, so this first value is also in the shorter menu
  // shown with `onSelect`.
  const [kind, setKind] = useState<Open5eKind>('items')
  const [edition, setEdition] = useState<Open5eEdition>('srd-2014')
  const [text, setText] = useState('')
  /** What another search led here for, until a section has it. */
  const [sought, setSought] = useState<string | null>(null)
  const address = useLocation({ select: ({ searchStr }) => searchStr })
  if (useChanged(address, null)) {
    // State is set while rendering, so it must stay inside this check for a changed address, or
    // every render would overwrite what the user types.
    const wanted = new URLSearchParams(onSelect ? '' : address)
    const named = sections.find(({ value }) => value === wanted.get('kind'))
    const name = wanted.get('find')
    // `?kind=spells` opens Spells and leaves the typed text alone. `?find=fireball` has no
    // section, so it starts at `items` with "fireball" in the field and as the name sought. An
    // address with neither changes no field, but ends a walk under way.
    if (named || name) setKind(named?.value ?? 'items')
    setText(name ?? text)
    setSought(name)
  }

  const { allowed, reason } = access(referenceSectionFor(kind))
  // A change of section, role or permission makes a new scope, which drops the shown answer and
  // any still on its way. The edition is not part of it: results of the old edition stay, marked
  // stale.
  const { ask, asked, isBusy, results, notice, error, mayRetry } = useOpen5eSearch(`${kind} ${role} ${allowed}`)
  const query = text.trim()
  // The last query outlives its answer, so this comparison still works once a scope change has
  // cleared the results.
  const isStale = asked !== undefined && (asked.kind !== kind || asked.edition !== edition || asked.query !== query)
  const answer = useRef<HTMLDivElement>(null)
  const keepFocus = useKeptFocus(isBusy)
  const search = (page: number, focusAfter?: Element | null) => {
    if (!allowed || isBusy) return
    keepFocus(focusAfter)
    void ask({ kind, edition, query, page })
  }
  // Judges one step of the walk: an allowed section once its results match the form, a refused one
  // as soon as access is known. A failed search has no results, so the walk waits there for a
  // retry. After `setKind` the old results count as stale, which keeps this from running again at
  // once.
  if (query === sought && (allowed ? results && !isStale : ready)) {
    // Only sections after the present one are tried. From `items`, an empty answer leads to
    // `spells`; from `conditions`, the last, nothing is left and the walk ends.
    const others = results?.entries.length ? [] : lookUpOrder.slice(lookUpOrder.indexOf(kind) + 1)
    const next = others.find((other) => access(referenceSectionFor(other)).allowed)
    if (next) setKind(next)
    else setSought(null)
  }
  // Whoever comes from another search has asked already.
  const lookUp = useEffectEvent(() => {
    // An effect event reads the current fields without depending on them, so typing or changing
    // the edition starts no search. After a step of the walk the last query names the old section,
    // hence is stale, and the new one is asked.
    if (query === sought && (!asked || isStale)) search(1)
  })
  useEffect(() => lookUp(), [sought, allowed, kind])
  // On a phone, what was found begins below the screen.
  useEffect(() => {
    // Scrolls only if the answer starts in the lower 30% of the window: with a height of 800,
    // below 560.
    const { current } = answer
    if ((results || error) && current && current.getBoundingClientRect().top > innerHeight * 0.7)
      current.scrollIntoView({ block: 'start' })
  }, [results, error])
  const page = asked?.page ?? 1
  // A running search removes the results and the pressed button with them, so the answer area,
  // focusable through its `tabIndex`, is passed on to take the focus.
  const turnTo = (next: number) => search(next, answer.current)

  return (
    <section className="open5e">
      <h2 className={onSelect ? 'subheading' : 'heading'}>Open5e reference</h2>
      <p className="small hint">{aboutText(role, onSelect !== undefined)}</p>
      {!allowed && (
        <p role="status" className="mt-2">
          {reason}
        </p>
      )}
      <Form
        className="open5e-form"
        onSend={() => {
          hideScreenKeyboard()
          search(1)
        }}
      >
        <SelectField label="Rules edition" options={editions} value={edition} onChange={setEdition} />
        <SelectField
          label="Reference section"
          options={sections
            .filter(({ value }) => !onSelect || isGood({ kind: value }))
            .map(({ value, label }) => ({ value, label, disabled: !access(referenceSectionFor(value)).allowed }))}
          value={kind}
          onChange={setKind}
        />
        <TextField
          label="Search by name"
          autoComplete="off"
          enterKeyHint="search"
          maxLength={100}
          placeholder="Longsword, healing, invisibility…"
          disabled={!allowed}
          value={text}
          onChange={setText}
        />
        <Button type="submit" variant="secondary" disabled={!allowed || isBusy}>
          {isBusy ? 'Searching…' : 'Search Open5e'}
        </Button>
      </Form>
      <div ref={answer} tabIndex={-1} className="open5e-answer">
        <div aria-live="polite" className="small hint">
          <ErrorLine>{error}</ErrorLine>
          {mayRetry && !isStale && (
            <Button variant="secondary" className="mt-2" onClick={() => turnTo(page)}>
              Retry
            </Button>
          )}
          {notice && <p>{notice}</p>}
          {isStale && <p>Press Search to apply your new filters.</p>}
          {results && asked && (
            <p className="open5e-count">
              {countOf(results.count, 'result')} · {open5eYear(asked.edition)} · Page {page}
            </p>
          )}
        </div>
        {allowed && results && (
          <>
            {results.entries.length === 0 && (
              <p>No matching entries in this source. Try a shorter name or another section.</p>
            )}
            <div className="open5e-entries">
              {results.entries.map((entry) => (
                <Open5eEntryCard
                  key={`${entry.edition} ${entry.kind} ${entry.key}`}
                  entry={entry}
                  onSelect={onSelect}
                />
              ))}
            </div>
            <div className="flex justify-between pt-4">
              <Button variant="secondary" disabled={page === 1 || isStale} onClick={() => turnTo(page - 1)}>
                Previous
              </Button>
              <Button variant="secondary" disabled={!results.more || isStale} onClick={() => turnTo(page + 1)}>
                Next
              </Button>
            </div>
          </>
        )}
      </div>
      <p className="small hint open5e-credit">
        Content via <Outside href={openRules.origin}>Open5e</Outside>. SRD 5.1 / 5.2 by Wizards of the Coast LLC,{' '}
        <Outside href={openRules.rulesAddress}>source documents</Outside>,{' '}
        <Outside href={openRules.licenseAddress}>CC BY 4.0</Outside>. Full attribution is included with each entry and
        import. First-time searches need internet; recent searches are retained when storage is available.
      </p>
    </section>
  )
}

function aboutText(role: string, isForLoot: boolean): string {
  // Choosing loot comes before the role: a DM who picks loot gets this text, not the one about the
  // catalog.
  if (isForLoot)
    return 'Search equipment or magic items, review the value, then choose the recipient and quantity. Nothing is added until you confirm Add loot.'
  return role === 'dm'
    ? 'Search the open rules. Review an item, set its shop price, then add a copy to your catalog. Imported copies stay on this device and never change automatically.'
    : 'Search and read item, spell and creature references. References do not change your character or inventory. Your DM controls access.'
}

function Outside({ href, children }: { href: string; children: string }) {
  return (
    <a href={href} target="_blank" rel="noreferrer" className="underline">
      {children}
    </a>
  )
}
