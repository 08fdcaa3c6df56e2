import { type FormEvent, useEffect, useId, useState } from 'react'
import type { CommunityProfile } from '#contract/accounts/community-operations.ts'
import { parseUrl } from '#contract/parse-url.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { revisedSave } from '#ledger/repeated-requests.ts'
import { failureText } from '#platform/failure-text.ts'
import { AccountError, isTold } from '#rooms/account-service/account-request.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { supportAddress } from '#site/site-settings.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Outcome } from '#ui/messages/outcome.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { GameSuggestions } from './community-marks.tsx'
import { fetchOwnCommunityProfile, saveOwnCommunityProfile } from './community-requests.ts'
import { timeZoneChoices, timeZoneLabel } from './time-zones.ts'

/**
 * The member's own profile in the directory, a part of the account page, which brings the styles of its parts. It is
 * read again whenever the member profile was saved.
 */
export function CommunityProfileEditor({ profileRevision }: { profileRevision: number }) {
  const { form, error, notice, isSaving, edit, save } = useOwnProfile(profileRevision)
  return (
    <section id="account-community" className="account-part">
      {form ? (
        <>
          <div className="account-part-words">
            <p className="caps hint">FIND A GROUP</p>
            <h2 className="heading">Community profile</h2>
            <p className="small hint">
              Show a profile in the{' '}
              <AppLink href="/community" className="underline">
                Looking for Group directory
              </AppLink>{' '}
              so Dungeon Masters and players can find you. It shows your display name, picture and introduction from
              your member profile, plus the details below. Your email addresses are never shown.
            </p>
            {form.loaded.hidden_by_staff && (
              <ErrorLine>
                Site staff have hidden your community profile.{' '}
                {supportAddress && `Contact ${supportAddress} if you think this is a mistake.`}
              </ErrorLine>
            )}
          </div>
          <div className="grid gap-4">
            <Outcome isBusy={isSaving} error={error}>
              {notice}
              {notice && form.loaded.visibility !== 'off' && form.loaded.handle && (
                <>
                  {' '}
                  <AppLink href={`/community/${form.loaded.handle}`} className="underline">
                    View your profile
                  </AppLink>
                </>
              )}
            </Outcome>
            <ProfileForm form={form} isSaving={isSaving} edit={edit} save={save} />
          </div>
        </>
      ) : (
        <>
          <h2 className="heading">Community profile</h2>
          {error ? <ErrorLine>{error}</ErrorLine> : <p>Loading…</p>}
        </>
      )}
    </section>
  )
}

interface OwnProfileForm {
  /** As the server last told it. */
  loaded: CommunityProfile
  draft: CommunityProfile
  gamesText: string
  isEdited: boolean
  /** Who can see the profile was chosen here. */
  isVisibilityEdited: boolean
}

type Edit = (changes: Partial<CommunityProfile> & { gamesText?: string }) => void

const fresh = (loaded: CommunityProfile): OwnProfileForm => ({
  loaded,
  draft: loaded,
  gamesText: loaded.games.join(', '),
  isEdited: false,
  isVisibilityEdited: false,
})

/** A newer state of the profile leaves what is being written alone. */
function withAnswer(form: OwnProfileForm | undefined, answer: CommunityProfile): OwnProfileForm {
  if (!form?.isEdited) return fresh(answer)
  const { draft, isVisibilityEdited } = form
  const { revision, hidden_by_staff, visibility } = answer
  // Or a profile that was hidden on another device would be public again.
  const seen = isVisibilityEdited ? draft.visibility : visibility
  return { ...form, loaded: answer, draft: { ...draft, revision, hidden_by_staff, visibility: seen } }
}

const writtenFields = [
  'handle',
  'visibility',
  'play_role',
  'lfg',
  'lfg_note',
  'time_zone',
  'play_times',
  'discord',
] as const

function isUnsaved({ loaded, draft, gamesText }: OwnProfileForm): boolean {
  return writtenFields.some((field) => draft[field] !== loaded[field]) || gamesText !== loaded.games.join(', ')
}

function useOwnProfile(profileRevision: number) {
  const [conflicts, setConflicts] = useState(0)
  const [form, setForm] = useState<OwnProfileForm>()
  const [error, setError] = useState('')
  const [notice, setNotice] = useState('')
  const [send] = useState(() => revisedSave(saveOwnCommunityProfile))
  const [isSaving, setSaving] = useState(false)
  const keepFocus = useKeptFocus(isSaving)
  useDraftGuard(form !== undefined && isUnsaved(form), 'community profile')

  useEffect(() => {
    let isCurrent = true
    fetchOwnCommunityProfile().then(
      // An answer may have left before the last save.
      (answer) =>
        isCurrent &&
        setForm((last) => (last && last.loaded.revision > answer.revision ? last : withAnswer(last, answer))),
      (fault: unknown) => isCurrent && setError(failureText(fault, 'Could not load your community profile.')),
    )
    return () => {
      isCurrent = false
    }
  }, [profileRevision, conflicts])

  const edit: Edit = ({ gamesText, ...changes }) =>
    setForm(
      (last) =>
        last && {
          ...last,
          draft: { ...last.draft, ...changes },
          gamesText: gamesText ?? last.gamesText,
          isEdited: true,
          isVisibilityEdited: last.isVisibilityEdited || 'visibility' in changes,
        },
    )
  const save = async () => {
    if (!form || isSaving) return
    keepFocus()
    setSaving(true)
    setError('')
    setNotice('')
    const games = form.gamesText
      .split(',')
      .map((game) => game.trim())
      .filter(Boolean)
    try {
      const saved = await send({ ...form.draft, games })
      setForm(fresh(saved))
      setNotice(`Community profile saved.${saved.visibility === 'off' ? ' It is hidden.' : ''}`)
    } catch (fault) {
      if (!isTold(fault)) setError(failureText(fault, 'Could not save your community profile.'))
      // What is written here can be saved over the newer state, which it was told of.
      if (fault instanceof AccountError && fault.status === 409) setConflicts(conflicts + 1)
    }
    setSaving(false)
  }
  return { form, error, notice, isSaving, edit, save }
}

const visibilities: readonly [CommunityProfile['visibility'], string][] = [
  ['off', 'Nobody (hidden)'],
  ['members', 'Signed-in Coinreckoner members'],
  ['public', 'Everyone, including search engines'],
]

const asTyped = { autoCapitalize: 'none', autoComplete: 'off', spellCheck: false } as const

interface ProfileFormProps {
  form: OwnProfileForm
  isSaving: boolean
  edit: Edit
  save: () => Promise<void>
}

function ProfileForm({ form: { draft, gamesText }, isSaving, edit, save }: ProfileFormProps) {
  const [choices] = useState(timeZoneChoices)
  // Another browser may call a zone by another name.
  const zones = !draft.time_zone || choices.includes(draft.time_zone) ? choices : [draft.time_zone, ...choices]
  const id = useId()
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void save()
  }
  return (
    <form onSubmit={submit}>
      <fieldset className="account-part-form" disabled={isSaving}>
        <fieldset className="account-part-wide flex flex-wrap gap-x-8">
          <legend className="label">Who can see it</legend>
          {visibilities.map(([visibility, label]) => (
            <RadioRow
              key={visibility}
              name={`${id}-visibility`}
              label={label}
              checked={draft.visibility === visibility}
              onChoose={() => edit({ visibility })}
            />
          ))}
        </fieldset>
        <div className="account-part-wide">
          <FormField
            label={
              <>
                Handle (your profile address: {parseUrl(appOrigins.website)?.host}/community/
                <b>{draft.handle || 'your-handle'}</b>)
              </>
            }
          >
            <TextInput
              {...asTyped}
              value={draft.handle}
              required={draft.visibility !== 'off'}
              pattern="[A-Za-z0-9][A-Za-z0-9_\-]{1,28}[A-Za-z0-9]"
              title="3 to 30 letters, digits, hyphens and underscores, with a letter or digit at both ends"
              minLength={3}
              maxLength={30}
              onChange={({ currentTarget }) => edit({ handle: currentTarget.value })}
            />
          </FormField>
        </div>
        <FormField label="I play as">
          <Select
            none="Not set"
            options={{ dm: 'Dungeon Master', player: 'Player', both: 'Both' }}
            value={draft.play_role}
            onChange={(play_role) => edit({ play_role })}
          />
        </FormField>
        <FormField label="Looking for">
          <Select
            none="Not looking right now"
            options={{ players: 'Players for my game', group: 'A group to join' }}
            value={draft.lfg}
            onChange={(lfg) => edit({ lfg })}
          />
        </FormField>
        <div className="account-part-wide">
          <FormField label="Looking-for-group note">
            <TextArea
              rows={2}
              maxLength={280}
              placeholder="Two seats open for a weekly 5e game, Fridays 7–10 PM Eastern."
              value={draft.lfg_note}
              onChange={({ currentTarget }) => edit({ lfg_note: currentTarget.value })}
            />
          </FormField>
        </div>
        <FormField label="Games (separate with commas, up to 8)">
          <TextInput
            list={`${id}-games`}
            maxLength={260}
            placeholder="D&D 5e, Pathfinder 2e"
            value={gamesText}
            onChange={({ currentTarget }) => edit({ gamesText: currentTarget.value })}
          />
        </FormField>
        <GameSuggestions id={`${id}-games`} />
        <FormField label="Time zone">
          <Select
            none="Not shown"
            options={zones.map((zone) => ({ value: zone, label: timeZoneLabel(zone) }))}
            value={draft.time_zone}
            onChange={(time_zone) => edit({ time_zone })}
          />
        </FormField>
        <FormField label="Usual play times">
          <TextInput
            maxLength={120}
            placeholder="Weekends, evenings"
            value={draft.play_times}
            onChange={({ currentTarget }) => edit({ play_times: currentTarget.value })}
          />
        </FormField>
        <FormField label="Discord username (optional, so people can message you)">
          <TextInput
            {...asTyped}
            maxLength={40}
            value={draft.discord}
            onChange={({ currentTarget }) => edit({ discord: currentTarget.value })}
          />
        </FormField>
        <Button type="submit" className="account-great">
          Save community profile
        </Button>
      </fieldset>
    </form>
  )
}
