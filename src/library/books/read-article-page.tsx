/*
 * Loads one entry by its id and lays it out for a DM to read, with switches to save it and to
 * share it with players, and links to its neighbours in the book. The loaded article is handed
 * down to the panel and to the page links. The two switches keep their state differently: the save
 * switch holds a local copy that it sets ahead of storage, while the handout switch reads the
 * ledger and so shows what is really shared.
 */
import { clsx } from 'clsx'
import { Send, Star } from 'lucide-react'
import { useCallback, useState } from 'react'
import { saveFavorite } from '#ledger/library/library-texts.ts'
import { useLibrary } from '#ledger/library/use-library.ts'
import { reportFailure, runEdit } from '#ledger/run.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { DmOnlyNotice } from '#shell/frame/dm-only-notice.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { useAnswer } from '#shell/use-answer.ts'
import { type ArticleLink, articleNeighbours, getArticle } from '#storage/db/library.ts'
import { handoutOf, shareHandout, withdrawHandout } from '#storage/ops/handout-edits.ts'
import type { Article } from '#storage/rules/book.ts'
import { Button } from '#ui/controls/button.tsx'
import { BackToLibrary } from './book-page.tsx'
import { pageRangeText } from './page-range-text.ts'
import './reader.css'

/** One entry of a book, for reading. */
export function ReadArticlePage({ articleId }: { articleId: string }) {
  const { answer, error } = useAnswer(useCallback(() => getArticle(articleId), [articleId]))
  // A failed read is folded into null, so two states are left without an article: null shows
  // "Missing entry" with a way back, and undefined shows "Opening entry…".
  const article = error ? null : answer
  // No hook may follow this return, as React needs the same hooks in the same order when the role
  // changes.
  if (useSeat().role !== 'dm') return <DmOnlyNotice />
  return (
    <AppShell>
      {article ? (
        <div className="content reader-screen">
          <ReadingPanel key={article.id} article={article} />
          <TurnPage article={article} />
        </div>
      ) : (
        <>
          <FeatureHeader title={article === null ? 'Missing entry' : 'Reading'} />
          <div className="content">{article === null ? <BackToLibrary /> : <p role="status">Opening entry…</p>}</div>
        </>
      )}
    </AppShell>
  )
}

/**
 * The caller keys this panel by the article's id, so turning to another entry mounts a new one.
 * Without the key, SaveSwitch would keep the saved state of the entry before. The text is cut at
 * runs of two or more line breaks: "A\nB\n\n\nC" gives two paragraphs, and the single break stays
 * inside the first.
 */
function ReadingPanel({ article }: { article: Article }) {
  const { nightReading, readScale } = usePreferences().prefs
  const book = useLibrary()?.find(({ id }) => id === article.bookId)
  return (
    <article className="reader" data-tone={nightReading ? 'night' : 'paper'} data-size={readScale}>
      <header className="reader-head">
        <AppLink href={`/book/${article.bookId}`} className="reader-book caps">
          <span className="arrow arrow--back">←</span>
          <span className="one-line">{book?.title ?? 'PDF'}</span>
        </AppLink>
        <span className="text-sm whitespace-nowrap">{pageRangeText(article)}</span>
      </header>
      <div className="reader-tools">
        <SaveSwitch article={article} />
        <HandoutSwitch article={article} />
      </div>
      <h1 className="reader-title">{article.title}</h1>
      <div className="reader-text">
        {article.text.split(/\n{2,}/).map((paragraph, index) => (
          <p key={index}>{paragraph}</p>
        ))}
      </div>
    </article>
  )
}

function SaveSwitch({ article: { id, favorite } }: { article: Article }) {
  // The prop only sets the starting value; from then on the switch follows its own state.
  const [isSaved, setSaved] = useState(favorite)
  const save = async () => {
    // The star changes at once, before the write is done. This closure still holds the value from
    // before the press, so a reported failure can put exactly that back.
    setSaved(!isSaved)
    if (!(await reportFailure(() => saveFavorite(id, !isSaved)))) setSaved(isSaved)
  }
  return (
    <Button variant="ghost" aria-pressed={isSaved} onClick={() => void save()}>
      <Star className={clsx('ico', isSaved && 'is-solid')} aria-hidden />
      {isSaved ? 'Saved' : 'Save'}
    </Button>
  )
}

function HandoutSwitch({ article }: { article: Article }) {
  const { id, title, pageStart, pageEnd } = article
  // Selects just the id of this article's handout. Undefined means that it is not shared, and a
  // present id is what withdrawing needs.
  const sharedId = useLedgerValue(({ handouts }) => handoutOf(handouts, article)?.id)
  const isShared = sharedId !== undefined
  const change = async () => {
    // Asked only before sharing an entry of several pages: pages 4 to 5 bring up the question with
    // "pages 4–5" in its body, while an entry on page 6 alone is shared at once. Withdrawing never
    // asks, and a declined question leaves before any edit.
    const question = {
      title: `Share all of “${title}”?`,
      body: `Players can read it to its end: ${pageRangeText(article).toLowerCase()}. Look there first for what only you should know.`,
      confirmLabel: 'Share all of it',
    }
    // A letter's second page often says what is behind it, and players read it at once.
    if (!isShared && pageEnd > pageStart && !(await askConfirm(question))) return
    // Testing isShared also narrows sharedId to a string, so the withdrawal cannot be called
    // without an id.
    await runEdit(() => (isShared ? withdrawHandout(sharedId) : shareHandout(id)))
  }
  return (
    <Button
      variant="ghost"
      aria-pressed={isShared}
      onClick={() => void reportFailure(change, 'Could not save the handout.')}
    >
      <Send className="ico" aria-hidden />
      {isShared ? 'Handout' : 'Share with players'}
    </Button>
  )
}

/** The ways to the entries before and after this one. */
function TurnPage({ article }: { article: Article }) {
  const { answer, isLoading } = useAnswer(useCallback(() => articleNeighbours(article), [article]))
  // An answer is ignored while the next one loads, so links of the previous entry don't stay
  // beside the new text. The empty object then leaves both sides undefined. Where there is no
  // previous entry, a blank span takes its place, and the next link remains the second child.
  const { prev, next } = (!isLoading && answer) || {}
  return (
    <nav className="turn-page" aria-label="Entries of this book">
      {prev ? <PageLink to={prev} rel="prev" /> : <span />}
      {next && <PageLink to={next} rel="next" />}
    </nav>
  )
}

function PageLink({ to, rel }: { to: ArticleLink; rel: 'prev' | 'next' }) {
  return (
    <AppLink href={`/read/${to.id}`} rel={rel}>
      {rel === 'prev' ? (
        <small>
          <span className="arrow arrow--back">←</span> Previous
        </small>
      ) : (
        <small>
          Next <span className="arrow">→</span>
        </small>
      )}
      <span className="one-line font-semibold">{to.title}</span>
    </AppLink>
  )
}
