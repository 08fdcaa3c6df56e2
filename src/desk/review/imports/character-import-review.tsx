/*
 * Lets the DM decide on characters that players want to bring into a campaign. The inbox card
 * takes its requests from a context, while a campaign that isn't open here reads its own by code;
 * both draw the same list. Each request is a fold that looks up the campaign's sheet by purse,
 * compares it with the submitted one and sends the answer through `decide`. The list, the busy
 * state and the decisions are shared by all requests, whereas the open fold and the refusal belong
 * to a single one.
 */
import { use, useRef, useState } from 'react'
import type { SheetDetail } from '#contract/accounts/sheets.ts'
import { countOf } from '#model/base/text.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { withEarned } from '#model/rules/characters/experience.ts'
import { SheetTexts } from '#party/sheet/import/sheet-texts.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { compareImportedSheet } from './compare-imported-sheet.ts'
import {
  type CharacterImports,
  CharacterImportsContext,
  useCharacterImports,
  type WaitingImport,
} from './use-character-imports.ts'
import './character-import-review.css'

/** The card of the inbox: all characters that wait are decided in it. */
export function CharacterImportCard(props: ReviewCardProps) {
  // Without a provider this is null, and the card keeps its frame but has no list. Once the card
  // is decided, its text joins the answers given here, such as "Ann approved, Ben denied". An
  // empty join counts as false, so the fallback sentence appears when nothing was answered here.
  const imports = use(CharacterImportsContext)
  return (
    <ReviewDecisionCard
      {...props}
      label="Import"
      {...(props.decided && { what: imports?.decided.join(', ') || 'No character import waits any more' })}
    >
      {imports && <CharacterImportReview imports={imports} />}
    </ReviewDecisionCard>
  )
}

/** The same for a campaign that isn't open here. */
export function CampaignImportReview({ code }: { code: string }) {
  // Calling the hook here starts a reading of its own, with its own busy state and decisions,
  // apart from those in the inbox's context.
  return <CharacterImportReview imports={useCharacterImports(code)} />
}

/** What players ask to bring into the campaign, each beside what the campaign has now. */
export function CharacterImportReview({ imports }: { imports: CharacterImports }) {
  // `waiting` is undefined until the first answer and is taken as an empty list. During a later
  // reading the earlier requests are still there, so the loading line is left out and open folds
  // stay as they are.
  const { waiting = [], error, isLoading, isBusy, reload } = imports
  return (
    <section className="import-review" aria-labelledby="import-review">
      <h3 className="subheading" id="import-review">
        Character import requests
      </h3>
      <p className="small hint">
        Review the submitted sheet before approving. Existing campaign money and items are preserved. Later character
        edits still follow campaign permissions.
      </p>
      <ErrorLine>{error}</ErrorLine>
      {isLoading && waiting.length === 0 && (
        <p role="status">Loading import requests and current campaign characters…</p>
      )}
      {!isLoading && !error && waiting.length === 0 && <p>No pending character imports.</p>}
      {waiting.map((request, index) => (
        <ImportRequest key={request.id} request={request} isNext={index === 0} imports={imports} />
      ))}
      <Button variant="ghost" disabled={isBusy || isLoading} onClick={reload}>
        Refresh import requests
      </Button>
    </section>
  )
}

interface ImportRequestProps {
  request: WaitingImport
  /** The keys of the card around it decide this one. */
  isNext: boolean
  /**
   * The whole state is handed down, not just the one request: the targets, the busy state and
   * `decide` are common to the list.
   */
  imports: CharacterImports
}

/**
 * One request with its comparison and its two buttons. Approving needs a readable and unchanged
 * target once the fold is open; denying only needs that no other decision is under way, so a
 * request whose character is gone can still be cleared.
 */
function ImportRequest({ request, isNext, imports }: ImportRequestProps) {
  const { purse_id, body, target_revision } = request
  // `isBusy` is that of the whole list: while one request is being decided, the buttons of the
  // others are disabled as well.
  const { targets, isBusy, decide } = imports
  // There are three cases: a sheet, a sentence saying why it can't be read, or undefined when the
  // map has no entry for this purse. Only a sheet gives `current`; the sentence is shown as an
  // error, and both other cases block approval in an open fold.
  const target = targets.get(purse_id)
  const current = typeof target === 'object' ? target : undefined
  const name = current?.body.name ?? 'a campaign character'
  // The element itself tells whether the fold is open at the moment of a press. `isOpen` below
  // repeats this for drawing and follows only with the toggle event, so `answer` asks the element.
  const fold = useRef<HTMLDetailsElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [refusal, setRefusal] = useState<string>()
  // The first press on a closed fold opens it and sends nothing; a second press decides. For
  // example, the approve key pressed on a closed, outdated request shows the warning, and after
  // the toggle the button is disabled.
  const answer = async (decision: 'approved' | 'denied') => {
    // A key reaches the buttons of a closed fold, too: nobody decides what they haven't seen.
    if (fold.current?.open === false) fold.current.open = true
    else {
      // The earlier refusal is taken away first, so that it doesn't stand beside an attempt that
      // is still running.
      setRefusal(undefined)
      // `decide` returns the reason of a failure instead of throwing it, and undefined on success.
      // After a success the request leaves `waiting`, and this fold goes with it.
      setRefusal(await decide(request, decision))
    }
  }
  // A request made for revision 4 is outdated once the sheet is at 5. A request without a target
  // revision is never marked so here, as there is nothing to compare.
  const isOutdated = current !== undefined && target_revision !== undefined && current.revision !== target_revision
  return (
    <Disclosure
      ref={fold}
      onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
      summary={`Import ${body.name} into ${name} · awaiting approval`}
      bodyClassName="import-request"
    >
      <p className="small hint">
        Campaign target: {name}. Campaign money and inventory remain unchanged; submitted account assets are excluded
        from approval.
      </p>
      {typeof target === 'string' && <ErrorLine>{target}</ErrorLine>}
      {isOutdated && (
        <ErrorLine>
          This character changed since submission. Deny this request and ask for a fresh import; the server will not
          apply an outdated request.
        </ErrorLine>
      )}
      {current && <Comparison current={current} submitted={body} />}
      <p>
        {[body.classes, `Level ${body.level}`, `HP ${body.hp}/${body.maxHp}`, `AC ${body.ac}`]
          .filter(Boolean)
          .join(' · ')}
      </p>
      <p className="small">
        {Object.entries(body.scores)
          .map(([key, score]) => `${key.toUpperCase()} ${score}`)
          .join(' · ')}
      </p>
      <Disclosure variant="inline" summary="Full submitted sheet">
        {body.portrait ? (
          <img className="import-portrait" src={body.portrait} alt={`Submitted portrait for ${body.name}`} />
        ) : (
          <p>No submitted portrait.</p>
        )}
        <SheetTexts sheet={body} />
      </Disclosure>
      <div className="actions">
        <Button
          // In a closed fold, its key still has to show why it can't be approved.
          disabled={isBusy || (isOpen && (!current || isOutdated))}
          data-review-approve={isNext || undefined}
          onClick={() => void answer('approved')}
        >
          Approve {body.name}
        </Button>
        <Button
          variant="outline"
          disabled={isBusy}
          data-review-deny={isNext || undefined}
          onClick={() => void answer('denied')}
        >
          Deny {body.name}
        </Button>
      </div>
      <ErrorLine>{refusal}</ErrorLine>
    </Disclosure>
  )
}

/**
 * Shows the changes in groups of rows, with the portraits as pictures above them. It is only drawn
 * with a readable target, so `current` is always a sheet here.
 */
function Comparison({ current: { body: current }, submitted }: { current: SheetDetail; submitted: CharacterSheet }) {
  // The submitted sheet goes through `withEarned` with the current one before it is compared. The
  // rows therefore describe that result, while the portraits below and the full sheet further down
  // use the sheet as it was sent.
  const groups = compareImportedSheet(current, withEarned(submitted, current))
  // Also true when a portrait is taken away: "/art/elf.webp" against none shows the old picture
  // beside "Portrait removed."
  const hasNewPortrait = current.portrait !== submitted.portrait
  return (
    <section aria-label={`Changes proposed for ${current.name}`} className="import-request">
      <h4 className="caps">Current campaign sheet → proposed import</h4>
      {hasNewPortrait && (
        <div className="flex flex-wrap gap-y-4 gap-x-8">
          <figure>
            <figcaption className="small hint">Current portrait</figcaption>
            {current.portrait ? (
              <img className="import-portrait" src={current.portrait} alt={`Current portrait for ${current.name}`} />
            ) : (
              'No current portrait.'
            )}
          </figure>
          <figure>
            <figcaption className="small hint">Proposed portrait</figcaption>
            {submitted.portrait ? (
              <img
                className="import-portrait"
                src={submitted.portrait}
                alt={`Proposed portrait for ${submitted.name}`}
              />
            ) : (
              'Portrait removed.'
            )}
          </figure>
        </div>
      )}
      {groups.length === 0 && <p>No stat or identity changes. The full submitted sheet remains available below.</p>}
      {groups.map(({ name, changes }) => (
        <Disclosure key={name} open variant="inline" summary={`${name} · ${countOf(changes.length, 'change')}`}>
          <table className="import-changes">
            <thead>
              <tr>
                <th scope="col">Field</th>
                <th scope="col">Current</th>
                <th scope="col">Proposed</th>
              </tr>
            </thead>
            <tbody>
              {changes.map(({ label, before, after }) => (
                <tr key={label}>
                  <th scope="row">{label}</th>
                  <td>{before}</td>
                  <td>{after}</td>
                </tr>
              ))}
            </tbody>
          </table>
        </Disclosure>
      ))}
    </section>
  )
}
