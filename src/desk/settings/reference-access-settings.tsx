/*
 * Shows the DM a set of checkboxes for the players' rules lookup and turns each tick into one
 * saved command. The boxes are drawn from the journal's policy or its default, not from local
 * state, so a tick shows once the ledger has the new value. A change names just the field it
 * touches, and `referencePolicyCommand` merges it over the policy in force. The form supplies the
 * busy state and the messages.
 */
import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import {
  type ReferencePolicy,
  referencePolicyOrDefault,
  referenceSections,
} from '#model/records/library/reference-policy.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { referencePolicyCommand } from './reference-policy-command.ts'

const labels = { items: 'Items & catalog', spells: 'Spells', creatures: 'Creatures' } as const

/** What players may look up in the open rules, and when. Each tick is saved at once. */
export function ReferenceAccessSettings() {
  const isDm = useSeat().role === 'dm'
  const { ready } = useLedgerState()
  const journal = useLedgerValue((table) => table.journal)
  const form = useCommandForm({ done: 'Player reference access saved.', failed: 'Unable to save reference access.' })
  // Players get nothing. The return stands after the hooks because React needs them to run in the
  // same order on each render.
  if (!isDm) return null

  const { enabled, sections, allowDuringEncounters } = referencePolicyOrDefault(journal?.referenceAccess)
  // A section's box sends the whole list, built by filtering `referenceSections`, so the order of
  // ticking doesn't matter: with items and creatures stored, ticking spells gives items, spells,
  // creatures. Without a journal, the empty object makes the command start from the default
  // policy.
  const change = (changes: Partial<ReferencePolicy>) =>
    void form.send(() => referencePolicyCommand(journal ?? {}, changes))
  return (
    <fieldset disabled={!ready || form.isBusy}>
      <legend className="subheading mb-2 w-full border-b border-ruled pb-1.5">Player reference lookup</legend>
      <p className="small hint">
        Players search read-only indices. Lookup pauses during active encounters by default; their saved sheet and
        shared campaign records remain available.
      </p>
      <CheckboxRow
        label="Allow player reference lookup"
        checked={enabled}
        onChange={(isAllowed) => change({ enabled: isAllowed })}
      />
      <div className="flex flex-wrap gap-x-6">
        {referenceSections.map((section) => (
          <CheckboxRow
            key={section}
            label={labels[section]}
            aria-label={`Allow ${section} lookup`}
            checked={sections.includes(section)}
            onChange={(isAllowed) =>
              change({
                sections: referenceSections.filter((other) =>
                  other === section ? isAllowed : sections.includes(other),
                ),
              })
            }
          />
        ))}
      </div>
      <CheckboxRow
        label="Allow lookup during active encounters"
        checked={allowDuringEncounters}
        onChange={(isAllowed) => change({ allowDuringEncounters: isAllowed })}
      />
      <FormMessages error={form.error} notice={form.notice} />
    </fieldset>
  )
}
