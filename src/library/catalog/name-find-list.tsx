/*
 * Lists found names, each with a checkbox to include it and a select for its kind. It holds no
 * state: a change goes up as an id with the one field that changed, and comes back down in the
 * finds.
 */
import { memo } from 'react'
import { ChooseAll } from '#market/book-prices/choose-all.tsx'
import type { Find } from '#market/book-prices/use-finds.ts'
import { nameKindOptions } from '#model/records/option-lists.ts'
import type { NameCandidate } from '#storage/rules/book-reading/extract-book-names.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Select } from '#ui/controls/select.tsx'

export interface NameFind extends Find, NameCandidate {}

interface NameFindListProps {
  finds: readonly NameFind[]
  /**
   * The fields are a patch to merge into the find with that id, such as { on: false }. Keep this
   * function's identity stable between renders, as memo compares props shallowly and a new one
   * redraws the list.
   */
  onChange: (id: string, fields: Partial<NameFind>) => void
}

/** Names to choose from. They stand still while a price below them is typed. */
export const NameFindList = memo(function NameFindList({ finds, onChange }: NameFindListProps) {
  return (
    <>
      <ChooseAll label="Names and places" finds={finds} onChange={onChange} />
      <ul className="name-finds">
        {finds.map(({ id, name, kind, notes, on }) => (
          <li key={id} className="list-line">
            <CheckboxRow
              aria-label={`Include ${name}`}
              label={name}
              hint={notes}
              checked={on}
              onChange={(isOn) => onChange(id, { on: isOn })}
            />
            <Select
              aria-label={`Kind of ${name}`}
              options={nameKindOptions}
              value={kind}
              onChange={(kind) => onChange(id, { kind })}
            />
          </li>
        ))}
      </ul>
    </>
  )
})
