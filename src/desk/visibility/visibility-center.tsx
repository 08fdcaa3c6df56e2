/*
 * Gathers what the campaign table says about visibility into areas, sums up above them what is
 * hidden, and draws each area with its switches, counts and rules. All of it is derived from the
 * ledger's table at each render, so a saved command shows up in the sums and in its own row
 * without any state being passed between them. Beside the sums stands the panel that starts a
 * player preview, which sets the preview first and then goes home.
 */
import { useRouter } from '@tanstack/react-router'
import { Eye } from 'lucide-react'
import { useEffect } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { playerCharacterChoices } from '#model/rules/characters/character-control.ts'
import { homePath } from '#shell/links/app-paths.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { tvDisplayAndroidNote } from '#shell/maps/tv-display-note.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { androidRelease } from '#site/site-settings.ts'
import { startPlayerPreview } from '#storage/device/seat.ts'
import { playerVisibilityAreas } from './areas/player-visibility-areas.ts'
import type { VisibilityArea, VisibilityCount, VisibilitySwitch } from './areas/visibility-area.ts'
import './visibility.css'

/**
 * Defined once outside the component, so the ledger hook gets the same function at each render.
 * The Android note is passed on only in an Android release; otherwise the falsy setting goes in
 * its place.
 */
const areasOf = (table: CampaignTable) => playerVisibilityAreas(table, androidRelease && tvDisplayAndroidNote)

/** All that decides what players see, for the DM to look over and change. */
export function VisibilityCenter() {
  // Without a value there is nothing to sum up yet, and the screen must not claim that nothing is
  // hidden.
  const areas = useLedgerValue(areasOf)
  if (!areas) return <p role="status">Loading…</p>
  // Counts marked isShown are left out of the sum, though their rows are still drawn. Hidden
  // counts of 3 and 1 beside a shown count of 5 give 4.
  const total = areas
    .flatMap(({ counts }) => counts)
    .reduce((sum, { count, isShown }) => (isShown ? sum : sum + count), 0)
  // A switch names in hides what it keeps back as a whole, which has no number and so is told in
  // words. An empty or absent name becomes an empty list, which flatMap drops, so two switches of
  // which one hides something give one name.
  const wholes = areas.flatMap(({ switches }) => switches.flatMap(({ hides }) => hides || []))
  return (
    <>
      <p className="max-w-3xl">
        Every setting that decides what players see, in one place. Switches here change the same setting as their
        original control, which stays where it is. Records hidden one by one show a count and a link to where you edit
        them. Counts are shown only to you.
      </p>
      <div className="visibility">
        <div className="sheet visibility-sum" data-tone="paper">
          <div role="status">
            {total > 0 && (
              <p className="flex items-baseline gap-2">
                <strong className="title">{total}</strong> hidden or DM-only {total === 1 ? 'record' : 'records'}.
              </p>
            )}
            {wholes.length > 0 && (
              <p>
                {total > 0 ? 'Also hidden' : 'Hidden'} from players: {joinNames(wholes)}.
              </p>
            )}
            {total === 0 && wholes.length === 0 && 'Nothing is hidden from players right now.'}
          </div>
          <PlayerPreviewPanel />
        </div>
        <div className="visibility-areas">
          {areas.map((area) => (
            <Area key={area.id} area={area} />
          ))}
        </div>
      </div>
    </>
  )
}

/**
 * Switches and counts get a list only when there are some, so that no empty list is announced.
 * Rules are plain lines with a link, keyed by their label, which therefore has to be unique within
 * an area.
 */
function Area({ area: { id, title, switches, counts, rules } }: { area: VisibilityArea }) {
  return (
    <section aria-labelledby={`visibility-${id}`}>
      <h2 id={`visibility-${id}`} className="caps pb-1 border-b border-ruled">
        {title}
      </h2>
      {switches.length > 0 && (
        <ul>
          {switches.map((item) => (
            <VisibilitySwitchRow key={item.id} item={item} />
          ))}
        </ul>
      )}
      {counts.length > 0 && (
        <ul>
          {counts.map((item) => (
            <CountRow key={item.id} {...item} />
          ))}
        </ul>
      )}
      {rules.map(({ label, ...place }) => (
        <p key={label} className="small hint max-w-168 pt-3">
          {label} <PlaceLink {...place} />
        </p>
      ))}
    </section>
  )
}

/**
 * Keeps no copy of the setting: state and action come from the item, so the button turns from
 * revealing to hiding once the ledger has the new value. An item without a command shows how it
 * stands and where it is changed, but no button.
 */
function VisibilitySwitchRow({ item }: { item: VisibilitySwitch }) {
  // What remains in place carries the href for the link; where is taken out because this row puts
  // “Also in” before it.
  const { label, state, note, command, action, where, ...place } = item
  // While a command is under way isBusy disables the button, so a second press can't send it
  // again. Success is told beside the state and failure below the row.
  const { isBusy, error, notice, send } = useCommandForm({
    done: 'Saved.',
    failed: 'The setting could not be saved. Try again.',
  })
  return (
    <li className="visibility-row">
      <div>
        <p className="name">{label}</p>
        <p className="small">
          Now: <strong>{state}</strong>{' '}
          <span role="status" className="hint">
            {notice}
          </span>
        </p>
        {note && <p className="small hint">{note}</p>}
        <PlaceLink {...place} where={`Also in ${where}`} />
      </div>
      {command && (
        <Button variant="secondary" disabled={isBusy} onClick={() => void send(() => command)}>
          {isBusy ? 'Saving…' : action}
        </Button>
      )}
      <ErrorLine>{error}</ErrorLine>
    </li>
  )
}

/**
 * The figure is drawn as an image with a spoken label, such as “Secret notes: 3”, since a bare
 * number says nothing by itself. For a count of 0 data-none is set; otherwise it is undefined, and
 * React leaves the attribute out.
 */
function CountRow({ label, count, note, ...place }: VisibilityCount) {
  return (
    <li className="visibility-row visibility-row--count">
      <div>
        <p className="name">{label}</p>
        {note && <p className="small hint">{note}</p>}
        <PlaceLink {...place} />
      </div>
      <p role="img" className="figure" data-none={count === 0 || undefined} aria-label={`${label}: ${count}`}>
        {count}
      </p>
    </li>
  )
}

/** Leads to where a setting or a record is changed. */
function PlaceLink({ href, where }: { href: string; where: string }) {
  return <ArrowLink href={href}>{where}</ArrowLink>
}

/** Leads the DM to the campaign as one of its players finds it. */
function PlayerPreviewPanel() {
  const router = useRouter()
  // Falls back to an empty list, which the render below answers with the hint in place of the
  // buttons.
  const characters = useLedgerValue(playerCharacterChoices) ?? []
  // From the moment on in which the preview begins, this screen is closed to it.
  useEffect(() => void router.preloadRoute({ to: '/', search: { view: 'home' } }), [router])
  // Takes just the id and name of a character; a failure in either step is reported with the
  // message at the end.
  const preview = ({ id, name }: { id: string; name: string }) =>
    void reportFailure(() => {
      // Must come before the move: home is to be drawn for the player, not for the DM. Pressing
      // Zoe gives the name “Zoe” and the purse ids ['zoe'].
      startPlayerPreview({ name, purseIds: [id] })
      navigateTo(router, homePath)
    }, 'The preview could not start.')
  return (
    <section aria-labelledby="preview-as-player" className="grid gap-3">
      <h2 id="preview-as-player" className="subheading">
        Preview as a player
      </h2>
      {characters.length === 0 ? (
        <p className="small hint">Add a player character to preview what that player sees.</p>
      ) : (
        <>
          <p className="small hint">Read-only: nothing can be changed, saved or sent until you stop the preview.</p>
          {characters.map((character) => (
            <Button
              key={character.id}
              variant="secondary"
              className="justify-start py-2 text-left whitespace-normal wrap-anywhere"
              onClick={() => preview(character)}
            >
              <Eye className="ico" aria-hidden /> Preview as {character.name}
            </Button>
          ))}
        </>
      )}
    </section>
  )
}
