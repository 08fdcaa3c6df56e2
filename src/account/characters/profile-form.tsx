/*
 * Writes one character profile, either new or from the library, and sends it to the account. The
 * draft lives in the form state passed in, which decides by its id whether a save creates or
 * changes. After a save the form begins again empty and the library is read anew; after a failure
 * the draft stays. A new profile can also be started from a character of the open campaign.
 */
import { Image } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { portraitFromFile } from '#platform/picture-file.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { showChange } from '../lost-answer.ts'
import type { Account } from '../use-account.ts'
import type { ProfileForm as Draft } from './use-profile-form.ts'

export function ProfileForm({ form, account }: { form: Draft; account: Account }) {
  const { id, round, edit, begin } = form
  const { draft, change } = edit
  const { busy, run } = account
  // Narrower than busy, which belongs to the whole account: only this form's own save locks its
  // fields, so typing goes on while something else runs.
  const [isSaving, setSaving] = useState(false)
  const element = useRef<HTMLFormElement>(null)
  // Whoever presses "Edit" far down in the list is led to where it is done.
  useEffect(() => {
    // The round is 0 until the first beginning, so opening the page takes no focus. Focus already
    // inside the form stays where it is.
    const { current } = element
    if (round > 0 && !current?.contains(document.activeElement)) current?.focus()
  }, [round])

  // A new profile goes out with its requestKey, so that a repeated save is known as the same one.
  // An existing one goes out with its id and, as before, the fields that the edit started from.
  async function save() {
    setSaving(true)
    try {
      const { requestKey, ...fields } = draft
      const { requestKey: _, ...before } = edit.base
      await accountRequest('character', { ...(id === undefined ? { requestKey } : { id, before }), ...fields })
    } catch (fault) {
      // It may have been changed on another device: the form then shows both.
      if (id !== undefined) await account.reload().catch(() => undefined)
      // Thrown on to run, which also skips begin below, so what was typed survives a failed save.
      throw fault
    } finally {
      // Runs after failure too; otherwise the fieldset would stay disabled and nobody could try
      // again.
      setSaving(false)
    }
    // Comes only after the service has answered, because beginning discards the draft. It also
    // drops the id, so the form is ready for a new profile.
    begin()
    await showChange(account.reload())
    account.showStatus('Character profile saved.')
  }
  function submit() {
    void run(save)
  }
  // Beginning without a character leaves the edit and returns to the form for a new profile.
  async function cancel() {
    if (await form.mayDiscard('Discard unsaved character profile changes?')) begin()
  }

  return (
    <Form
      ref={element}
      tabIndex={-1}
      data-tone="paper"
      className="sheet account-slip"
      aria-labelledby="account-profile-form"
      onSend={submit}
    >
      {/* What is typed while a slow network saves would be cleared with the rest. */}
      <fieldset disabled={isSaving} className="grid gap-3">
        <h2 id="account-profile-form" className="subheading">
          {id === undefined ? 'Save a character profile' : 'Edit character profile'}
        </h2>
        {id === undefined && <StartingCharacter key={round} form={form} />}
        <TextField label="Character name" required maxLength={80} {...edit.field('name')} />
        <LongTextField label="Notes" rows={4} maxLength={2000} {...edit.field('description')} />
        <div className="account-profile-face">
          {draft.portrait && <img src={draft.portrait} alt="Selected portrait" className="who" />}
          <FileButton
            label="Portrait"
            accept="image/png,image/jpeg,image/webp"
            disabled={busy}
            onChoose={(file) => void run(async () => change({ portrait: await portraitFromFile(file) }))}
          >
            <Image className="ico" aria-hidden />
            Portrait (optional)
          </FileButton>
          {draft.portrait && (
            <Button variant="ghost" onClick={() => change({ portrait: '' })}>
              Remove portrait
            </Button>
          )}
        </div>
        <DraftNotice of={edit} />
        <Button type="submit" className="account-great" disabled={busy || edit.isClashing}>
          Save profile
        </Button>
        {id !== undefined && (
          <Button variant="ghost" onClick={() => void cancel()}>
            Cancel edit
          </Button>
        )}
      </fieldset>
    </Form>
  )
}

/** A character of the open campaign can lend its name and face. */
function StartingCharacter({ form }: { form: Draft }) {
  // This component is keyed by the round, so each new beginning mounts it afresh and forgets the
  // character chosen before.
  const seat = useSeat()
  const [chosen, setChosen] = useState('')
  const characters =
    useLedgerValue((table) => pursesToChoose(table, seat).filter(({ kind }) => kind === 'character')) ?? []

  // Asks before it overwrites what was typed. The choice is stored only after consent, so a
  // refusal leaves the select on its former value. An id that matches no character changes the
  // selection but not the draft.
  async function choose(purseId: string) {
    const isSure = await form.mayDiscard(
      'Discard unsaved profile changes?',
      'You are about to start from another character.',
    )
    if (!isSure) return
    setChosen(purseId)
    const purse = characters.find(({ id }) => id === purseId)
    // Notes are emptied on purpose: a purse lends only name and portrait, and notes left over
    // would belong to somebody else.
    if (purse) form.edit.change({ name: purse.name, portrait: purse.portrait ?? '', description: '' })
  }

  return (
    <SelectField
      label="Start from a current character (optional)"
      none="Choose a character or enter one below"
      options={characters}
      value={chosen}
      onChange={(value) => void choose(value)}
    />
  )
}
