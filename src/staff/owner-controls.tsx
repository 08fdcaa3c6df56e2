/*
 * Renders the site owner's panel: site totals, game analytics, a donation link form and a homepage
 * announcement form. One request fills overview, whose settings feed both the stored side of the
 * draft and the revision sent with a save. The two forms share one draft, busy flag, fault and
 * notice, so a save settles its own fields and leaves what was typed in the other form alone. A
 * successful save is merged into overview without loading again, while the reload button gives up
 * the draft and asks the server anew.
 */
import { useCallback, useEffect, useState } from 'react'
import type { OwnerOverview } from '#contract/accounts/staff-operations.ts'
import { failureText } from '#platform/failure-text.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { Outcome } from '#ui/messages/outcome.tsx'
import { GameAnalyticsPanel } from './game-analytics-panel.tsx'
import './staff.css'

/**
 * The first of each pair is a key of overview.stats, and the order here is the order on screen.
 * The const assertion keeps the keys literal, so the compiler can check them against the stats.
 */
const totals = [
  ['accounts', 'Accounts'],
  ['sharedCampaigns', 'Shared campaigns'],
  ['savedMemberships', 'Saved memberships'],
  ['cloudBackups', 'Cloud backups'],
  ['characterProfiles', 'Character profiles'],
] as const

const nothingTyped = { title: '', message: '', donationUrl: '' }

/** What the site's owner sees of it, and tells its visitors. */
export function OwnerControls() {
  // Undefined until a load succeeds, and the totals and forms wait for it. A failed reload leaves
  // the former overview standing, because just the success handler of load replaces it.
  const [overview, setOverview] = useState<OwnerOverview>()
  const [notice, setNotice] = useState('')
  const { isBusy: busy, fault: error, setFault: setError, whileBusy, carryOut } = useAction()

  const settings = overview?.settings
  // The server says donation_url where the form says donationUrl. The names are translated here on
  // the way in and in the return value of saveDonations on the way back.
  const edit = useDraft({
    form: 'owner-settings',
    subject: 'owner announcement or donation link',
    stored: settings && {
      title: settings.title,
      message: settings.message,
      donationUrl: settings.donation_url,
    },
    blank: () => nothingTyped,
  })
  const { draft, base, isDirty } = edit

  // A refusal ends as text in error, not as a rejection, so neither the effect nor reload needs a
  // catch. The callback must keep its identity between renders: the effect below depends on it and
  // would otherwise send the request again.
  const load = useCallback(
    () =>
      accountRequest('owner').then(setOverview, (fault: unknown) => setError(failureText(fault, 'Please try again.'))),
    [setError],
  )
  // React takes what an effect returns for a cleanup function, so void drops the promise.
  useEffect(() => void load(), [load])

  async function reload() {
    const question = {
      title: 'Discard unsaved owner announcement or donation link changes?',
      body: 'The owner panel reloads.',
      tone: 'discard',
    } as const
    // The question comes before anything is touched, so declining keeps the draft, the fault and
    // the overview as they are. A clean draft reloads without asking.
    if (isDirty && !(await askConfirm(question))) return
    edit.discard()
    setError('')
    await whileBusy(() => load())
  }

  /** Saves one of the two settings: what is given back is part of them from then on. */
  async function save(
    send: (loaded: OwnerOverview['settings']) => Promise<Partial<OwnerOverview['settings']>>,
    sorry: string,
  ) {
    // Before the first load there is no revision to send. While busy, a second save of the same
    // setting would carry the revision that the first is just using up.
    if (!settings || busy) return
    await carryOut(async () => {
      // An earlier success message would otherwise stand beside the fault of this attempt.
      setNotice('')
      const saved = await send(settings)
      // Runs after send has succeeded, so a refusal leaves the old text and revision in place.
      // Merging into the last state, not into the settings captured at the click, keeps the fields
      // of the other form.
      setOverview((last) => last && { ...last, settings: { ...last.settings, ...saved } })
    }, sorry)
  }

  const saveAnnouncement = (published: boolean) =>
    save(async ({ revision: seen }) => {
      // The text goes out as typed but is kept trimmed: for ' News' the request holds the space,
      // and the field shows 'News' afterwards.
      const { title, message } = draft
      const { revision } = await accountRequest('owner/announcement', { title, message, published, revision: seen })
      const trimmed = { title: title.trim(), message: message.trim() }
      // Both objects start from base, not from draft, so a donation link typed but not yet sent
      // still counts as unsaved. The first holds the text as kept, the second the text as sent.
      edit.settle({ ...base, ...trimmed }, { ...base, title, message })
      setNotice(published ? 'Announcement published on the homepage.' : 'Announcement is hidden. Your draft is saved.')
      return { ...trimmed, published: published ? 1 : 0, revision, updated_at: Date.now() }
    }, 'Could not save the announcement.')

  const saveDonations = () => {
    // The link has a revision of its own. Publishing an announcement may move revision from 2 to 3
    // while donation_revision stays 5, so saving one form doesn't outdate the other.
    return save(async ({ donation_revision: seen }) => {
      const saved = await accountRequest('owner/donations', { donationUrl: draft.donationUrl, revision: seen })
      const { donationUrl, revision } = saved
      // What the server answered is settled here, and that answer also picks the notice: an empty
      // link means that donations are hidden.
      edit.settle({ ...base, donationUrl }, { ...base, donationUrl: draft.donationUrl })
      setNotice(
        donationUrl ? 'Donation link is live on the Donate page.' : 'Donations are hidden until you add a link.',
      )
      return { donation_url: donationUrl, donation_revision: revision }
    }, 'Could not save the donation link.')
  }

  // Spaces alone count as blank. This holds back publishing but not hiding, so half an
  // announcement can still be stored as a draft.
  const isBlank = draft.title.trim() === '' || draft.message.trim() === ''
  return (
    <section className="staff-part" aria-labelledby="staff-owner-title">
      <header className="staff-fold-head">
        <div>
          <p className="caps hint">SITE OWNER</p>
          <h2 id="staff-owner-title" className="heading">
            Owner controls
          </h2>
          <p className="max-w-200 hint">
            Manage public announcements and see site totals. Campaign permissions and private account libraries keep
            their existing protections.
          </p>
        </div>
        <Button variant="secondary" disabled={busy} onClick={() => void reload()}>
          Reload owner panel
        </Button>
      </header>
      <Outcome isBusy={busy} error={error}>
        {notice}
      </Outcome>
      {!overview && (
        <p className="hint">Owner overview is loading. If it fails, use Reload owner panel to try again.</p>
      )}
      {overview && (
        <>
          <dl className="staff-counts">
            {totals.map(([key, label]) => (
              <div key={key}>
                <dt className="small hint">{label}</dt>
                <dd>{overview.stats[key].toLocaleString()}</dd>
              </div>
            ))}
          </dl>
          <GameAnalyticsPanel />
          <DraftNotice of={edit} />
          <div className="staff-forms">
            <Form className="sheet" data-tone="paper" aria-labelledby="staff-donations-title" onSend={saveDonations}>
              <h3 id="staff-donations-title" className="subheading">
                Donations
              </h3>
              <p className="small">
                Paste your hosted PayPal, Ko-fi, or other donation page. Visitors complete payments with that provider.
                Leave this empty to keep donations closed.
              </p>
              <TextField
                label="Donation page URL"
                type="url"
                maxLength={2000}
                placeholder="https://"
                disabled={busy}
                {...edit.field('donationUrl')}
              />
              <p className="staff-buttons">
                <Button type="submit" disabled={busy}>
                  Save donation link
                </Button>
              </p>
            </Form>
            <Form
              className="sheet"
              data-tone="paper"
              aria-labelledby="staff-announcement-title"
              onSend={() => saveAnnouncement(true)}
            >
              <h3 id="staff-announcement-title" className="subheading">
                Homepage announcement
              </h3>
              <p className="small">
                Current status: <strong>{overview.settings.published ? 'Published' : 'Hidden'}</strong>. Text is
                displayed as written, without HTML formatting.
              </p>
              <TextField label="Announcement title" maxLength={100} disabled={busy} {...edit.field('title')} />
              <LongTextField
                label="Announcement message"
                rows={5}
                maxLength={2000}
                disabled={busy}
                {...edit.field('message')}
              />
              <p className="staff-buttons">
                <Button type="submit" disabled={busy || isBlank}>
                  Publish announcement
                </Button>
                <Button variant="secondary" disabled={busy} onClick={() => void saveAnnouncement(false)}>
                  Save draft / hide announcement
                </Button>
              </p>
            </Form>
          </div>
        </>
      )}
    </section>
  )
}
