/*
 * Lets a member edit their own profile as a draft kept apart from the stored one. Fields, ticks
 * and the chosen picture all change that draft, and nothing reaches the account service before the
 * form is sent. A save then settles the draft with the service's answer, has the page read the
 * account again and reports the outcome above the form. The picture and the save share one place
 * for their faults.
 */
import { Image } from 'lucide-react'
import { useState } from 'react'
import type { MemberProfile } from '#contract/accounts/account-operations.ts'
import { failureText } from '#platform/failure-text.ts'
import { revisedSave } from '#ledger/repeated-requests.ts'
import { formatDay, formatMoment } from '#platform/format-moment.ts'
import { portraitFromFile } from '#platform/picture-file.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { Outcome } from '#ui/messages/outcome.tsx'
import { showChange } from '../lost-answer.ts'
import '../account-part.css'
import './member-profile-editor.css'

interface MemberProfileEditorProps {
  /**
   * The stored version that the draft starts from and is compared with.
   */
  profile: MemberProfile
  /** The page reads the account again. */
  onSaved: () => Promise<unknown>
}

/** Who the signed-in member is to others. */
export function MemberProfileEditor({ profile, onSaved }: MemberProfileEditorProps) {
  const edit = useDraft({ form: 'member-profile', subject: 'profile', stored: profile })
  const { draft, change, isDirty } = edit
  // Made once for as long as the editor is mounted, so a retry goes through the same wrapper as
  // the try before it. Calling revisedSave on each render would start afresh every time.
  const [send] = useState(() => revisedSave((next: MemberProfile) => accountRequest('profile', next)))
  const { isBusy: isSaving, fault: error, setFault: setError, carryOut } = useAction()
  // Holds the good news only; faults come from the action hook.
  const [status, setStatus] = useState('')

  async function save() {
    // The last success must not stand beside a new attempt or its fault.
    setStatus('')
    await carryOut(async () => {
      // The answer, not what was typed, becomes the settled state: it carries the new revision. If
      // sending fails, this throws before settling and the draft stays as it was.
      edit.settle(await send(draft))
      // Comes after settling because the change is already stored by now. If this reading gets no
      // answer, the member is told that the save is done but couldn't be shown, and the draft
      // doesn't come back.
      await showChange(onSaved())
      setStatus('Profile saved.')
    }, 'Could not save profile.')
  }

  // Turns the file into a portrait text for the draft. The member sees it at once, but others
  // don't until the form is saved.
  async function choosePicture(file: File) {
    try {
      change({ portrait: await portraitFromFile(file) })
    } catch (fault) {
      // Caught here because the file button drops the promise, so a rejection would reach nobody.
      // The portrait chosen before stays in the draft.
      setError(failureText(fault, 'Could not read the picture.'))
    }
  }

  // The fieldset locks every control while a save runs, so the draft can't change under it. A
  // clashing draft blocks only the submit button: the fields stay open, and the notice above the
  // button deals with the clash.
  return (
    <section id="account-profile" className="account-part">
      <div className="account-part-words">
        <div>
          <p className="caps hint">YOUR MEMBER PROFILE</p>
          <h2 className="heading">Profile &amp; preferences</h2>
        </div>
        <p className="small">
          Member since: {formatDay(profile.member_since)} · Last Online:{' '}
          {profile.last_online ? formatMoment(profile.last_online) : 'Not recorded yet'}
        </p>
        <p className="small hint">
          Profile details are visible to site staff. Your sign-in email stays private to account administration. A
          messaging email opens your email app; Coinreckoner does not send messages from it.
        </p>
      </div>
      <div className="grid gap-4">
        <Outcome isBusy={isSaving} error={error}>
          {status}
        </Outcome>
        <Form onSend={save}>
          <fieldset disabled={isSaving} className="account-part-form">
            <div className="member-face col-span-full">
              {draft.portrait && <img src={draft.portrait} alt="Your profile" />}
              <FileButton
                label="Profile picture"
                accept="image/png,image/jpeg,image/webp"
                disabled={isSaving}
                onChoose={(file) => void choosePicture(file)}
              >
                <Image className="ico" aria-hidden />
                Profile picture
              </FileButton>
              <Button variant="ghost" disabled={!draft.portrait} onClick={() => change({ portrait: '' })}>
                Remove picture
              </Button>
            </div>
            <TextField label="Display name" {...edit.field('name')} required maxLength={80} />
            <div className="col-span-full">
              <LongTextField label="Introduction" rows={4} {...edit.field('introduction')} maxLength={2000} />
            </div>
            <TextField label="Messaging email" type="email" {...edit.field('contact_email')} maxLength={254} />
            <div className="col-span-full">
              <CheckboxRow
                label="Show my messaging email to moderators as well as administrators"
                {...edit.tick('share_contact')}
              />
              <CheckboxRow
                label="I’d like email announcements and release updates"
                hint="Email delivery is not enabled yet. This saves your preference only; you can opt out here at any time."
                {...edit.tick('email_opt_in')}
              />
            </div>
            <DraftNotice of={edit} />
            <Button type="submit" disabled={edit.isClashing} variant={isDirty ? 'primary' : 'secondary'}>
              Save member profile
            </Button>
          </fieldset>
        </Form>
      </div>
    </section>
  )
}
