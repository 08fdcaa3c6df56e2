import { useLocation, useNavigate } from '@tanstack/react-router'
import { Feather } from 'lucide-react'
import { useDeferredValue, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { visibleJournalEntries } from '#model/rules/journal/journal-entries.ts'
import { playSound } from '#platform/sound.ts'
import { useChanged } from '#platform/use-changed.ts'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { journalEntryHref, parseJournalAnchor } from '#shell/links/journal-anchors.ts'
import { Button } from '#ui/controls/button.tsx'
import { focusFirst } from '#ui/focus-around.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { comeAlong } from '#ui/use-addressed.ts'
import { useOnceInSight } from '#ui/use-once-in-sight.ts'
import { BookContents } from './book-contents.tsx'
import { type EntryFilter, filterEntries } from './filter-entries.ts'
import { EntryPage } from './entry-page.tsx'
import { notePagesSeen } from './new-pages.ts'
import { NewPage } from './new-page.tsx'
import { onThisPage } from './on-this-page.ts'
import { RecordedSession } from './recorded-session.tsx'
import './book.css'

export function JournalScreen({ dm }: FeatureProps) {
  const entries = useLedgerValue(({ journal }) => journal.entries ?? noEntries)
  useOnceInSight(entries, (seen) => dm && seen && notePagesSeen(seen))
  return (
    <>
      <p className="book-beside flex flex-wrap gap-x-4">
        <FeatureLink feature="quests">{dm ? 'Quests' : 'Quest log'}</FeatureLink>
        <ArrowLink href="/?view=overview#recorded-sessions">Session recaps</ArrowLink>
      </p>
      {entries ? <JournalBook written={entries} /> : <p role="status">Loading…</p>}
    </>
  )
}

const everything: EntryFilter = { query: '', visibility: 'all' }

/** The campaign's chronicle: its contents, and one page at a time, to read or to write. */
function JournalBook({ written }: { written: readonly JournalEntry[] }) {
  const entries = visibleJournalEntries(written, useSeat())
  const [filter, setFilter] = useState(everything)
  const [selected, setSelected] = useState<string>()
  const [isWriting, setWriting] = useState(false)
  const [isUnfolded, setUnfolded] = useState(false)
  const page = useRef<HTMLDivElement>(null)
  const writeButton = useRef<HTMLButtonElement>(null)

  const { hash, turnTo } = useHash()
  const anchor = parseJournalAnchor(hash)
  const addressed = anchor?.kind === 'entry' ? anchor.id : undefined
  if (useChanged(addressed, null) && addressed !== undefined) {
    setWriting(false)
    setSelected(addressed)
    // It may be found among the pages that are shown already.
    if (addressed !== selected) setFilter(everything)
  }

  // An empty book opens at a page to write on. Once somebody is at it, it stays when others are the first.
  const isNew = isWriting || (entries.length === 0 && addressed === undefined)

  const purses = useLedgerValue((table) => table.purses)
  const found = filterEntries(entries, useDeferredValue(filter), purses)
  const isMissing = addressed !== undefined && !findById(entries, addressed)
  const open =
    isMissing || isNew
      ? undefined
      : (findById(found, selected ?? '') ?? findById(entries, addressed ?? '') ?? found.at(-1))
  // Whoever is reading keeps the page while others write new ones.
  if (open && selected === undefined) setSelected(open.id)
  const openAnchor = open && onThisPage(journalEntryHref(open.id))
  // Between the top of the screen and a page that a link leads to lie the names of all others.
  useLayoutEffect(() => {
    if (addressed !== undefined) comeAlong(page.current?.querySelector('article') ?? null)
  }, [addressed])

  const read = (id: string) => {
    void playSound('page')
    flushSync(() => {
      setSelected(id)
      setWriting(false)
      setUnfolded(false)
    })
    if (addressed !== undefined) turnTo(onThisPage(journalEntryHref(id)))
    if (page.current) showTop(page.current)
    // The contents have folded, and the page's name in them is out of reach.
    if (isUnfolded) focusFirst([page.current?.querySelector('article')])
  }
  const write = () => {
    flushSync(() => {
      setWriting(true)
      setUnfolded(false)
    })
    if (hash) turnTo('')
    page.current?.querySelector('input')?.focus()
  }

  return (
    <section id="journal" className="book" aria-labelledby="book-title">
      <header className="book-head">
        <div>
          <p className="caps hint phone:read-aloud">The campaign chronicle</p>
          <h2 id="book-title" className="heading">
            Session journal
          </h2>
        </div>
        <Button ref={writeButton} variant={isNew ? 'secondary' : 'primary'} onClick={write}>
          <Feather className="ico" aria-hidden />
          Write an entry
        </Button>
      </header>
      <BookContents
        entries={entries}
        found={found}
        filter={filter}
        onFilter={setFilter}
        openId={open?.id}
        onOpen={read}
        isUnfolded={isUnfolded}
        onUnfold={setUnfolded}
      />
      <div ref={page} className="book-page">
        {isMissing && <ErrorLine>This journal entry is unavailable in your current campaign access.</ErrorLine>}
        {open && <EntryPage key={open.id} entry={open} page={entries.indexOf(open) + 1} />}
        <NewPage
          isOpen={isNew && !isMissing}
          onBegun={() => addressed === undefined && setWriting(true)}
          onSaved={(id) => {
            setWriting(false)
            setSelected(id)
            setFilter(everything)
            // The button that had the focus goes with the page.
            writeButton.current?.focus({ preventScroll: true })
          }}
        />
      </div>
      {anchor?.kind === 'session' && (
        <RecordedSession id={anchor.id} backTo={openAnchor} onClose={() => turnTo(openAnchor ?? '')} />
      )}
    </section>
  )
}

/** A page begins at its top, wherever the one before was left. */
function showTop(page: HTMLElement): void {
  const { top } = page.getBoundingClientRect()
  if (top < 0 || top > innerHeight / 2) page.scrollIntoView({ block: 'start' })
}

const noEntries: readonly JournalEntry[] = Object.freeze([])

/** What the address points to on this screen. Turning a page there leaves no trail. */
function useHash() {
  const hash = useLocation({ select: (location) => location.hash })
  const navigate = useNavigate()
  const turnTo = (anchor: string) =>
    void navigate({
      to: '.',
      search: true,
      hash: anchor.slice(1),
      replace: true,
      resetScroll: false,
      hashScrollIntoView: false,
    })
  return { hash, turnTo }
}
