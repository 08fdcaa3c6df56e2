/*
 * Generates names of a chosen kind and style, and lets them be copied or, for the DM, saved to the
 * lexicon. Pressing the button stores the names together with the choices that produced them, and
 * the list below is drawn from that stored result alone. Saving goes through the ledger, and the
 * lexicon read from the device's goods decides which names already count as saved.
 */
import { useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { failureText } from '#platform/failure-text.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { nameKindOptions, optionLabel } from '#model/records/option-lists.ts'
import { generateNames, nameStyleOptions } from '#model/rules/names/compose-name.ts'
import { copyText } from '#platform/copy-text.ts'
import { Button } from '#ui/controls/button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'

/** Makes up names for the DM's world, without network. */
export function NameGenerator() {
  const [kind, setKind] = useState<string>('person')
  const [style, setStyle] = useState<string>('frontier')
  // Undefined until the first press, which keeps the list out of the page. Changing a select
  // afterwards leaves it as it is: names made as "person" are still labelled and saved as "person"
  // when the select has moved on.
  const [result, setResult] = useState<Result>()
  return (
    <section className="sheet name-generator" data-tone="paper" aria-labelledby="find-a-name">
      <div>
        <p className="caps hint">Works offline</p>
        <h2 id="find-a-name" className="heading">
          Find a name
        </h2>
        <p className="small hint">
          Original fantasy names for your world. Generate a handful, copy a favorite, or save it for future shops.
        </p>
      </div>
      <div className="grid grid-cols-2 gap-3">
        <SelectField label="Name kind" options={nameKindOptions} value={kind} onChange={setKind} />
        <SelectField label="Style" options={nameStyleOptions} value={style} onChange={setStyle} />
      </div>
      <Button onClick={() => setResult({ kind, style, names: generateNames(kind, style, Math.random) })}>
        Generate six names
      </Button>
      <div aria-live="polite">{result && <FoundNames {...result} />}</div>
    </section>
  )
}

/** The kind and the style are those that the names were made for. */
interface Result {
  kind: string
  style: string
  names: readonly string[]
}

function FoundNames({ kind, style, names }: Result) {
  const { addNames } = useLedgerActions()
  const isDm = useSeat().role === 'dm'
  // Names of the same kind in lower case, so "Ash Hollow" in the lexicon marks a generated "ash
  // hollow" as saved, while the same name under another kind doesn't count. Until the goods are
  // there the set is empty and nothing is marked.
  const saved = new Set(
    useDeviceGoods()
      ?.lexicon.filter((entry) => entry.kind === kind)
      .map(({ name }) => name.toLowerCase()),
  )
  // Holds the name being saved, not a mere flag: its own button reads "Saving…", while the Save
  // buttons of all the names are disabled until it is done.
  const [saving, setSaving] = useState<string>()
  const keepFocus = useKeptFocus(saving !== undefined)
  const styleLabel = optionLabel(nameStyleOptions, style)
  const save = async (name: string) => {
    // Comes before the state change, because that change disables the very button that was
    // pressed, and a disabled button can't keep the focus.
    keepFocus()
    setSaving(name)
    try {
      const count = await addNames([{ name, kind, bookId: '', notes: `Offline generator · ${styleLabel}` }])
      // A count of zero is no failure: nothing was added, and the message says the name was there
      // already.
      toast(count > 0 ? 'Name saved.' : 'Already in your saved names.')
    } catch (error) {
      toast.error(failureText(error, 'Could not save name.'))
    }
    // Reached after success and failure alike, since the catch swallows the error. Without it the
    // Save buttons would stay disabled.
    setSaving(undefined)
  }
  return (
    <>
      <p className="small hint">
        {optionLabel(nameKindOptions, kind)} · {styleLabel}
      </p>
      <ul className="lines">
        {names.map((name) => {
          const isSaved = saved.has(name.toLowerCase())
          return (
            <li key={name}>
              <span className="found-name">{name}</span>
              <Button variant="ghost" aria-label={`Copy ${name}`} onClick={() => void copyName(name)}>
                Copy
              </Button>
              {isDm && (
                <Button
                  variant="ghost"
                  aria-label={`Save ${name}`}
                  disabled={isSaved || saving !== undefined}
                  onClick={() => void save(name)}
                >
                  {saving === name ? 'Saving…' : isSaved ? 'Saved' : 'Save'}
                </Button>
              )}
            </li>
          )
        })}
      </ul>
    </>
  )
}

/**
 * Handles its own failure, so the click handler can drop the promise without leaving a rejection
 * unhandled.
 */
async function copyName(name: string): Promise<void> {
  try {
    await copyText(name)
    toast.success('Name copied.')
  } catch {
    toast.error('Copy is unavailable. Select and copy the name instead.')
  }
}
