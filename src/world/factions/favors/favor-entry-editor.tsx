/*
 * A form for one entry of a favor market, used both to add and to change. What is typed lives in a
 * draft, in which the cost is text; the stored entry, a template and a blank entry are all brought
 * into that shape first. Saving checks name and cost, builds the entry from the draft and sends it
 * with the faction's revision. The draft is let go only after the command has succeeded, so a
 * refused save loses nothing.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import { type FavorMarketEntry, mostFavor } from '#model/records/factions/favor-market.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { useFactionDraft } from '../use-faction-draft.ts'
import { favorKindLabels } from './favor-request-line.tsx'

/** What a new entry can begin with. */
const favorMarketPresets: readonly Pick<FavorMarketEntry, 'name' | 'description' | 'cost' | 'kind'>[] = [
  {
    name: 'Safe house for a night',
    description: 'A bed, a locked door and no questions asked.',
    cost: 3,
    kind: 'service',
  },
  {
    name: 'Introduction to a contact',
    description: 'A word in the right ear: someone who can help.',
    cost: 5,
    kind: 'favor',
  },
  {
    name: 'A rumour about a rival',
    description: "Something the faction's people have overheard.",
    cost: 4,
    kind: 'secret',
  },
  {
    name: 'Forged papers',
    description: 'Travel papers, a writ or a seal that will pass a casual look.',
    cost: 8,
    kind: 'item',
  },
  {
    name: 'Discount voucher',
    description: "A token that buys goodwill at one of the faction's shops.",
    cost: 2,
    kind: 'other',
  },
]

/**
 * Without an id, which the editor supplies. Left as it is, a new entry is visible to players and
 * open to requests as soon as it is saved.
 */
const blankEntry: Omit<FavorMarketEntry, 'id'> = {
  name: '',
  description: '',
  cost: 1,
  kind: 'favor',
  available: true,
  hidden: false,
}

/**
 * Turns an entry into what the fields hold. The cost becomes text, so that a field can be empty or
 * half typed, and the optional texts become empty strings: a cost of 5 without a note gives `'5'`
 * and `''`. `save` reverses both.
 */
function entryDraft({ name, description, cost, kind, available, hidden, secret = '', note = '' }: typeof blankEntry) {
  return { name, description, cost: String(cost), kind, available, hidden, secret, note }
}

interface FavorEntryEditorProps {
  faction: Faction
  /** Null for a new one. */
  entry: FavorMarketEntry | null
  /**
   * Called only after a successful save. The card closes its edit with it; the form that adds
   * entries passes none and stays open.
   */
  onDone?: () => void
  onDirty?: (isDirty: boolean) => void
}

/** Puts something on offer, or changes what is. */
export function FavorEntryEditor({ faction, entry, onDone, onDirty }: FavorEntryEditorProps) {
  // Made once and kept through renders and failed attempts, so trying again sends the same new
  // entry and not a second one.
  const [newId, setNewId] = useState(randomId)
  const [fault, setFault] = useState('')
  const entryId = entry?.id ?? newId
  const { revision } = faction
  // A new entry's draft is filed under `new`, not under its random id, so it can be found again
  // when that id is another one. An existing entry of the faction `guild` has a name such as
  // `favor/guild/house`.
  const edit = useFactionDraft({
    form: `favor/${faction.id}/${entry?.id ?? 'new'}`,
    subject: 'favor',
    stored: entry ? entryDraft(entry) : undefined,
    blank: () => entryDraft(blankEntry),
    onDirty,
  })
  const { draft, change: set } = edit
  // The whole draft is part of the key, so any change to a field changes it, as does a new
  // revision of the faction.
  const { isBusy, error, notice, send } = useLocationCommand(JSON.stringify([faction.id, entryId, revision, draft]))

  const save = async () => {
    // Taken out of `fields`, or else their empty strings would get into the entry by the spread
    // below.
    const { secret, note, ...fields } = draft
    const name = draft.name.trim()
    const cost = readNumber(draft.cost, { max: mostFavor }).number
    if (!name) return setFault('Name the entry.')
    // Compared with undefined, because a cost of 0 is allowed and would fail a plain truth test.
    if (cost === undefined) return setFault('Cost is a whole number of Favor, 0 or more.')
    // An old fault has to go, since the form shows `fault` before `error` and would hide the
    // answer to this attempt.
    setFault('')
    // The order counts: `fields` still holds the cost as text and the name untrimmed, and the keys
    // after it replace them. A secret or note of nothing but spaces trims to an empty string,
    // which spreads to nothing, so the key is left out altogether.
    const after: FavorMarketEntry = {
      ...fields,
      id: entryId,
      name,
      cost,
      description: draft.description.trim(),
      ...(secret.trim() && { secret: secret.trim() }),
      ...(note.trim() && { note: note.trim() }),
    }
    const command = { kind: 'favor-entry', factionId: faction.id, revision, entryId, entry: after } as const
    // Without success it ends here: the draft, the id and the open form stay for another try.
    if (!(await send(command, entry ? 'Entry saved.' : 'Entry added.'))) return undefined
    if (entry) edit.settle()
    else {
      // The form stays open for the next entry, which under the old id would replace the one just
      // added.
      setNewId(randomId())
      // Drops the draft too, so the next entry starts from `blank` and not from the text just
      // saved.
      edit.discard()
    }
    return onDone?.()
  }

  // While the draft is clashing, sending does nothing. While a command is running, the fieldset
  // locks the fields and the submit button, so the draft can't change under it.
  return (
    <Form
      aria-label={entry ? `Edit ${entry.name}` : 'Add an entry'}
      className="faction-form"
      onSend={() => !edit.isClashing && save()}
    >
      <fieldset disabled={isBusy} className="faction-fields">
        {!entry && (
          <div className="col-span-full">
            <SelectField
              label="Add from template"
              hint="Optional. Fills the form; edit it before saving."
              none="Choose a template…"
              options={favorMarketPresets.map(({ name }, place) => ({ value: place, label: name }))}
              value=""
              onChange={(value) => {
                // The value is a place in the list, and the first is 0, which is falsy; hence the
                // comparison with the empty string of “Choose a template…”.
                const preset = value !== '' && favorMarketPresets[value]
                // Replaces the whole draft, not just the template's four fields: secret and note
                // are emptied, and the entry is shown and available again. The select keeps its
                // empty value, so the same template can be chosen once more.
                if (preset) set(entryDraft({ ...blankEntry, ...preset }))
              }}
            />
          </div>
        )}
        <TextField label="Name" maxLength={80} {...edit.field('name')} />
        <NumberTextField label="Cost (Favor)" max={mostFavor} {...edit.field('cost')} />
        <SelectField label="Kind" options={favorKindLabels} {...edit.field('kind')} />
        <SelectField
          label="Shown to players"
          options={[
            { value: false, label: 'Shown' },
            { value: true, label: 'Hidden (DM only)' },
          ]}
          {...edit.field('hidden')}
        />
        <SelectField
          label="Open to requests"
          options={[
            { value: true, label: 'Available' },
            { value: false, label: 'Not available now' },
          ]}
          {...edit.field('available')}
        />
        <div className="col-span-full">
          <LongTextField
            label="Description"
            hint="What players read."
            rows={2}
            maxLength={1000}
            {...edit.field('description')}
          />
        </div>
        <div className="col-span-full">
          <LongTextField
            label="Revealed to the buyer"
            hint="Optional. Only the buying player reads it, once you approve (a secret's text)."
            rows={2}
            maxLength={2000}
            {...edit.field('secret')}
          />
        </div>
        <div className="col-span-full">
          <LongTextField
            label="DM note"
            hint="Never shown to players."
            rows={2}
            maxLength={1000}
            {...edit.field('note')}
          />
        </div>
        <Button type="submit" variant="secondary" className="justify-self-start">
          {isBusy ? 'Saving…' : entry ? 'Save entry' : 'Add entry'}
        </Button>
      </fieldset>
      <DraftNotice of={edit} />
      <FormMessages error={fault || error} notice={notice} />
    </Form>
  )
}
