/*
 * Shows the saved names beside the generator, with a form to add one by hand, a filter by kind and
 * a way to remove each. The list comes from the lexicon in the device's goods, and adding and
 * deleting go through ledger actions, so no copy of it is kept here. The form holds its text as a
 * draft and its kind in plain state.
 */
import { Dices } from 'lucide-react'
import { useState } from 'react'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { nameKindOptions, optionLabel } from '#model/records/option-lists.ts'
import { randomPersonName, randomShopName, randomTownName } from '#model/rules/names/random-names.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { RemoveFromList } from '#ui/controls/remove-from-list.tsx'
import { Select, SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { NameGenerator } from './name-generator.tsx'

/**
 * One shared array, so that the list handed on keeps its identity between renders while the goods
 * are not there yet. A fresh [] would be a new value each time.
 */
const none: readonly never[] = []

/** The names that the DM wants to use again. */
export function SavedNamesPane() {
  const { deleteName } = useLedgerActions()
  const goods = useDeviceGoods()
  const lexicon = goods?.lexicon ?? none
  // "all" is no kind of name but an extra option put before the real kinds, so no kind may use
  // that value.
  const [filter, setFilter] = useState('all')
  // The empty message needs both lists: with three people saved and the filter on another kind,
  // this is empty while the lexicon is not, and the text says that kind has none. It also waits
  // for goods, so loading isn't shown as an empty lexicon.
  const shown = filter === 'all' ? lexicon : lexicon.filter(({ kind }) => kind === filter)
  return (
    <div className="catalog parts">
      <NameGenerator />
      <section className="min-w-0" aria-labelledby="saved-names">
        <h2 id="saved-names" className="heading">
          Saved names
        </h2>
        <NewNameForm />
        <div className="w-40 max-w-full mb-3">
          <Select
            aria-label="Filter names"
            options={[{ value: 'all', label: 'All kinds' }, ...nameKindOptions]}
            value={filter}
            onChange={setFilter}
          />
        </div>
        {goods && shown.length === 0 && (
          <p className="hint py-4">
            {lexicon.length > 0
              ? 'No saved names of this kind.'
              : 'No names yet. Use the dice button, or import them from a PDF.'}
          </p>
        )}
        <LongList items={shown} keyOf={({ id }) => id} rowHeight={57} label="Saved names">
          {({ id, name, kind }) => (
            <div className="list-line saved-name">
              <div className="min-w-0">
                <p className="font-semibold">{name}</p>
                <p className="small hint">{optionLabel(nameKindOptions, kind)}</p>
              </div>
              <RemoveFromList
                name={name}
                body="The name is removed from the list. Shops that already use it are not renamed."
                onRemove={() => deleteName(id)}
              />
            </div>
          )}
        </LongList>
      </section>
    </div>
  )
}

function NewNameForm() {
  const { addNames } = useLedgerActions()
  // Kept apart from the draft, so saving clears the text but leaves the kind selected for the next
  // name. The dice button reads it too.
  const [kind, setKind] = useState<string>('person')
  const edit = useTextDraft({ form: 'saved-name', subject: 'name' })
  const { text: name } = edit
  const save = async () => {
    // A name of spaces alone is dropped without a message. The trimmed text is what gets saved.
    if (!name.trim()) return
    // A failure is reported by the wrapper and gives a falsy result, so the draft is settled only
    // after success and the typed text survives a failed save.
    const isDone = await reportFailure(() => addNames([{ name: name.trim(), kind, bookId: '', notes: '' }]))
    // What was typed meanwhile is the next one.
    if (isDone) edit.settleAs('')
  }
  return (
    <Form className="new-name" onSend={save}>
      <TextField label="Name" autoComplete="off" placeholder="Name" value={name} onChange={edit.write} />
      <IconButton label="Randomize name" title="Randomize name" onClick={() => edit.settleAs(randomName(kind))}>
        <Dices className="ico" aria-hidden />
      </IconButton>
      <SelectField label="Name kind" options={nameKindOptions} value={kind} onChange={setKind} />
      <Button type="submit" variant="secondary">
        Save name
      </Button>
      <DraftNotice of={edit} />
    </Form>
  )
}

/**
 * Person and shop have generators of their own; any other kind, whatever the options hold, gets a
 * town name. A kind added to the options needs a branch here if a town name doesn't suit it.
 */
function randomName(kind: string): string {
  if (kind === 'person') return randomPersonName(Math.random)
  return kind === 'shop' ? randomShopName('mixed', '', Math.random) : randomTownName(Math.random)
}
