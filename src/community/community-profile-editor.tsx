/*
 * Lets a member edit the directory profile while the same profile may change on another device.
 * The outer component reads it from the server and keeps the newest revision; the inner one holds
 * a draft over that state, and a merge brings the two together when a newer state arrives. Saving
 * sends the draft with its revision. A success goes back up as the new loaded state, while a 409
 * makes the outer component read again, after which the draft can be saved over what was found.
 */
import { useEffect, useId, useState } from 'react'
import type { CommunityProfile } from '#contract/accounts/community-operations.ts'
import { parseUrl } from '#contract/parse-url.ts'
import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { splitAtCommas } from '#model/base/text.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { revisedSave } from '#ledger/repeated-requests.ts'
import { failureText } from '#platform/failure-text.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { AccountError } from '#rooms/account-service/account-request.ts'
import { useAction } from '#shell/use-action.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { supportAddress } from '#site/site-settings.ts'
import { asTyped } from '#ui/controls/as-typed.ts'
import { Button } from '#ui/controls/button.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Outcome } from '#ui/messages/outcome.tsx'
import { GameSuggestions } from './community-marks.tsx'
import { fetchOwnCommunityProfile, saveOwnCommunityProfile } from './community-requests.ts'
import { timeZoneChoices, timeZoneLabel } from './time-zones.ts'

/**
 * The member's own profile in the directory, a part of the account page, which brings the styles of its parts. It is
 * read again whenever the member profile was saved.
 */
export function CommunityProfileEditor({ profileRevision }: { profileRevision: number }) {
  // Its value is shown nowhere. Raising it reruns the effect below, so each refused save leads to
  // a new read.
  const [conflicts, setConflicts] = useState(0)
  // Undefined until the first answer. After that a state gives way only to one with the same or a
  // higher revision: with 5 loaded, a late answer with 4 is dropped.
  const [loaded, setLoaded] = useState<CommunityProfile>()
  // Shown only while no profile is loaded. When a later read fails, the form stays with what it
  // has.
  const [error, setError] = useState('')
  // An answer may have left before the last save.
  const show = (answer: CommunityProfile) =>
    setLoaded((last) => (last && last.revision > answer.revision ? last : { ...answer, games: [...answer.games] }))
  // What whileWanted returns becomes the effect's clean-up, so a read that was started for older
  // values is given up when a new one starts or the section goes away.
  useEffect(
    () =>
      whileWanted(fetchOwnCommunityProfile, show, (fault) =>
        setError(failureText(fault, 'Could not load your community profile.')),
      ),
    [profileRevision, conflicts],
  )
  // The editor is mounted only once there is a profile, so its draft has a stored state from the
  // start. Later reads change its props without mounting it anew, and what was typed survives
  // them.
  return (
    <section id="account-community" className="account-part">
      {loaded ? (
        <Editor loaded={loaded} onSaved={show} onConflict={() => setConflicts((count) => count + 1)} />
      ) : (
        <>
          <h2 className="heading">Community profile</h2>
          {error ? <ErrorLine>{error}</ErrorLine> : <p>Loading…</p>}
        </>
      )}
    </section>
  )
}

interface WrittenProfile extends CommunityProfile {
  /**
   * The games as they are typed. Splitting at each keystroke would take away the comma or blank
   * that was just written, so the list is made only on saving.
   */
  gamesText: string
  /** Who can see the profile was chosen here. */
  isVisibilityChosen?: boolean
}

/** What is written here can be saved over a newer state. Nobody who was hidden on another device is shown again by it. */
function mergeProfile(base: WrittenProfile, mine: WrittenProfile, theirs: WrittenProfile): WrittenProfile | undefined {
  // Without a result there is nothing to put the chosen visibility on, so undefined is passed on
  // as it is.
  const merged = mergeUnlessClashing(base, mine, theirs, 'mine')
  // The flag is needed where values alone don't show a choice. Suppose “off” was chosen here and
  // then also saved elsewhere: base and mine are now equal, and a later “public” from elsewhere
  // would look like the only change. With the flag, “off” holds. Without a choice made here, the
  // merged visibility stands.
  return merged && mine.isVisibilityChosen ? { ...merged, visibility: mine.visibility } : merged
}

/**
 * The games “D&D 5e” and “OSR” become “D&D 5e, OSR”, which save splits again. isVisibilityChosen
 * is not set, so a state from the server doesn't count as a choice made here.
 */
const written = (profile: CommunityProfile): WrittenProfile => ({ ...profile, gamesText: profile.games.join(', ') })

interface EditorProps {
  /** As the server last told it. */
  loaded: CommunityProfile
  onSaved: (saved: CommunityProfile) => void
  /** There is a newer state. */
  onConflict: () => void
}

/**
 * Holds the draft and the save, and leaves the fields to ProfileForm. Both callbacks lead to the
 * parent, which owns the loaded state: one hands over a saved profile, the other asks for a new
 * read.
 */
function Editor({ loaded, onSaved, onConflict }: EditorProps) {
  const edit = useDraft({
    form: 'community-profile',
    subject: 'community profile',
    stored: written(loaded),
    merge: mergeProfile,
  })
  const { isBusy: isSaving, fault: error, carryOut } = useAction()
  const [notice, setNotice] = useState('')
  // The initialiser runs once, so one sender serves this editor for as long as it is mounted. Made
  // anew on each render, it could keep nothing from one attempt to the next.
  const [send] = useState(() => revisedSave(saveOwnCommunityProfile))
  const save = async () => {
    // A second submission during a running save is dropped, so the same revision isn't sent twice
    // side by side.
    if (isSaving) return
    setNotice('')
    // The text of the games and the flag belong to the form and are not sent. The revision stays
    // in, as it tells which state the draft was made from.
    const { gamesText, isVisibilityChosen: _, ...profile } = edit.draft
    await carryOut(async () => {
      const saved = await send({ ...profile, games: splitAtCommas(gamesText) }).catch((fault: unknown) => {
        // A conflict is reported to the parent and still thrown on, so carryOut shows the message.
        // The steps below are then skipped: the draft stays unsettled, with all that was typed,
        // for the next attempt.
        if (fault instanceof AccountError && fault.status === 409) onConflict()
        throw fault
      })
      // The draft is settled with the server's answer, not with what was sent. The parent gets the
      // same answer, and from then on its revision keeps out reads that left before this save.
      edit.settle(written(saved))
      onSaved(saved)
      setNotice(`Community profile saved.${saved.visibility === 'off' ? ' It is hidden.' : ''}`)
    }, 'Could not save your community profile.')
  }
  return (
    <>
      <div className="account-part-words">
        <p className="caps hint">FIND A GROUP</p>
        <h2 className="heading">Community profile</h2>
        <p className="small hint">
          Show a profile in the{' '}
          <AppLink href="/community" className="underline">
            Looking for Group directory
          </AppLink>{' '}
          so Dungeon Masters and players can find you. It shows your display name, picture and introduction from your
          member profile, plus the details below. Your email addresses are never shown.
        </p>
        {loaded.hidden_by_staff && (
          <ErrorLine>
            Site staff have hidden your community profile.{' '}
            {supportAddress && `Contact ${supportAddress} if you think this is a mistake.`}
          </ErrorLine>
        )}
      </div>
      <div className="grid gap-4">
        <Outcome isBusy={isSaving} error={error}>
          {notice}
          {notice && loaded.visibility !== 'off' && loaded.handle && (
            <>
              {' '}
              <AppLink href={`/community/${loaded.handle}`} className="underline">
                View your profile
              </AppLink>
            </>
          )}
        </Outcome>
        <ProfileForm draft={edit.draft} isSaving={isSaving} edit={edit.change} save={save} />
        <DraftNotice of={edit} />
      </div>
    </>
  )
}

/**
 * The radio buttons appear in this order, from the narrowest audience to the widest.
 */
const visibilities: readonly [CommunityProfile['visibility'], string][] = [
  ['off', 'Nobody (hidden)'],
  ['members', 'Signed-in Coinreckoner members'],
  ['public', 'Everyone, including search engines'],
]

interface ProfileFormProps {
  draft: WrittenProfile
  isSaving: boolean
  edit: (changes: Partial<WrittenProfile>) => void
  save: () => Promise<void>
}

function ProfileForm({ draft, isSaving, edit, save }: ProfileFormProps) {
  // The function itself is handed over, not its result, so the choices are made once and not at
  // each keystroke.
  const [choices] = useState(timeZoneChoices)
  // Another browser may call a zone by another name.
  const zones = !draft.time_zone || choices.includes(draft.time_zone) ? choices : [draft.time_zone, ...choices]
  // Keeps the name of the radio group and the id of the game suggestions apart from those of other
  // forms on the page.
  const id = useId()
  const submit = () => {
    void save()
  }
  // Ties an input to the key of the draft that it names. The visibility goes without it, because
  // choosing one has to set isVisibilityChosen in the same change.
  const { field } = inputsFor(draft, edit)
  return (
    <Form onSend={submit}>
      <fieldset className="account-part-form" disabled={isSaving}>
        <fieldset className="col-span-full flex flex-wrap gap-x-8">
          <legend className="label">Who can see it</legend>
          {visibilities.map(([visibility, label]) => (
            <RadioRow
              key={visibility}
              name={`${id}-visibility`}
              label={label}
              checked={draft.visibility === visibility}
              onChoose={() => edit({ visibility, isVisibilityChosen: true })}
            />
          ))}
        </fieldset>
        <div className="col-span-full">
          <TextField
            label={
              <>
                Handle (your profile address: {parseUrl(appOrigins.website)?.host}/community/
                <b>{draft.handle || 'your-handle'}</b>)
              </>
            }
            {...field('handle')}
            required={draft.visibility !== 'off'}
            pattern="[A-Za-z0-9][A-Za-z0-9_\-]{1,28}[A-Za-z0-9]"
            title="3 to 30 letters, digits, hyphens and underscores, with a letter or digit at both ends"
            minLength={3}
            maxLength={30}
          />
        </div>
        <SelectField
          label="I play as"
          none="Not set"
          options={{ dm: 'Dungeon Master', player: 'Player', both: 'Both' }}
          {...field('play_role')}
        />
        <SelectField
          label="Looking for"
          none="Not looking right now"
          options={{ players: 'Players for my game', group: 'A group to join' }}
          {...field('lfg')}
        />
        <div className="col-span-full">
          <LongTextField
            label="Looking-for-group note"
            rows={2}
            maxLength={280}
            placeholder="Two seats open for a weekly 5e game, Fridays 7–10 PM Eastern."
            {...field('lfg_note')}
          />
        </div>
        <TextField
          label="Games (separate with commas, up to 8)"
          list={`${id}-games`}
          maxLength={260}
          placeholder="D&D 5e, Pathfinder 2e"
          {...field('gamesText')}
        />
        <GameSuggestions id={`${id}-games`} />
        <SelectField
          label="Time zone"
          none="Not shown"
          options={zones.map((zone) => ({ value: zone, label: timeZoneLabel(zone) }))}
          {...field('time_zone')}
        />
        <TextField label="Usual play times" maxLength={120} placeholder="Weekends, evenings" {...field('play_times')} />
        <TextField
          label="Discord username (optional, so people can message you)"
          {...asTyped}
          maxLength={40}
          {...field('discord')}
        />
        <Button type="submit" className="account-great">
          Save community profile
        </Button>
      </fieldset>
    </Form>
  )
}
