/*
 * Edits the loot tables of an open encounter and rolls for the result of a table. Edits go through
 * open.change as a function of the current encounter, so no component keeps its own copy of a
 * table; the one local state is the total typed for a physical roll. A change to a table's results
 * clears its selected result, while a new table name leaves it alone. Rolls go through open.roll
 * instead, and are held back while there are unsaved changes, so the order is edit, save, roll.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { type EncounterLoot, type EncounterLootTable, newLootRow } from '#model/records/encounters/encounter-loot.ts'
import { lootTableWeight } from '#model/rules/encounters/roll-loot-table.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { Button } from '#ui/controls/button.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { lootFromCatalog, useLootNaming } from './catalog-loot.ts'
import { FormEntry } from '../form-entry.tsx'

/** What is left to chance: each table gives one more thing when the encounter concludes. */
export function LootTables({ open, tables }: { open: OpenEncounter; tables: readonly EncounterLootTable[] }) {
  // A new table starts with one blank result, in keeping with the editor, which doesn't let the
  // last result of a table be removed.
  const attach = () => {
    const entries = [{ weight: 1, loot: newLootRow(randomId()) }]
    const table: EncounterLootTable = { id: randomId(), name: 'Loot table', selected: null, entries }
    // Appends to the tables of now rather than to the tables prop, so a change made since the last
    // render isn't lost. The ids are made before this call, so the updater itself gives the same
    // outcome however often it runs.
    open.change((now) => ({ ...now, tables: [...now.tables, table] }))
  }
  return (
    <section className="award-part" aria-labelledby="award-tables">
      <h3 id="award-tables" className="subheading">
        Loot tables
      </h3>
      <p className="small hint">
        Each table contributes one selected result when the encounter concludes. Weight controls its chance in an
        app-generated draw. A manual selection represents a physical roll or DM choice.
      </p>
      {tables.map((table) => (
        <LootTableEditor key={table.id} open={open} table={table} />
      ))}
      <Button
        variant="secondary"
        className="justify-self-start"
        disabled={tables.length >= 20}
        onClick={intoNewRow(attach)}
      >
        Attach loot table
      </Button>
    </section>
  )
}

type Entry = EncounterLootTable['entries'][number]

/**
 * The selected result is kept as a position in entries, not as the id of a loot row. With three
 * results and selected at 2, removing the first would leave 2 pointing past the end, so changes to
 * the list have to go through setEntries and not straight through set.
 */
function LootTableEditor({ open, table }: { open: OpenEncounter; table: EncounterLootTable }) {
  const { id, name, entries, selected } = table
  // Services are left out, so just the other catalog entries can become results. While there are
  // no device goods the list is empty and the select has nothing to offer but its placeholder.
  const catalog = useDeviceGoods()?.catalog.filter(({ service }) => !service) ?? []
  const nameLoot = useLootNaming()
  // Finds the table by id in the current encounter. If it has been removed in the meantime, no
  // table matches and the others stay as they are.
  const set = (fields: Partial<EncounterLootTable>) =>
    open.change((now) => ({
      ...now,
      tables: now.tables.map((other) => (other.id === id ? { ...other, ...fields } : other)),
    }))
  // What was selected before may be another result by now.
  const setEntries = (next: Entry[]) => set({ entries: next, selected: null })
  // Changes one result by its position. A new name, weight or quantity also goes through
  // setEntries, so each of them clears the selection, even though the number of results stays the
  // same.
  const edit = (index: number, next: Partial<Entry>) =>
    setEntries(entries.map((entry, place) => (place === index ? { ...entry, ...next } : entry)))
  // The given fields are spread over a blank row, so they win over its defaults; without an
  // argument the row stays blank. Either way the new result goes last with weight 1.
  const add = (fields: Partial<EncounterLoot> = {}) =>
    setEntries([...entries, { weight: 1, loot: { ...newLootRow(randomId()), ...fields } }])
  return (
    <fieldset className="award-table">
      <FormEntry label="Table name">
        <TextInput maxLength={120} value={name} onChange={(name) => set({ name })} />
      </FormEntry>
      {entries.map(({ weight, loot }, index) => (
        <div key={loot.id} className="form-entries">
          <FormEntry label="Result name" width="half">
            <TextInput
              maxLength={120}
              value={loot.name}
              onChange={(text) => edit(index, { loot: nameLoot(loot, text) })}
            />
          </FormEntry>
          <FormEntry label="Weight">
            <NumberInput min={1} max={1000} value={weight} onChange={(value) => edit(index, { weight: value })} />
          </FormEntry>
          <FormEntry label="Quantity">
            <NumberInput
              min={1}
              max={100_000}
              value={loot.quantity}
              onChange={(quantity) => edit(index, { loot: { ...loot, quantity } })}
            />
          </FormEntry>
          <Button
            variant="remove"
            aria-label={`Remove result ${index + 1}`}
            disabled={entries.length === 1}
            onClick={() => setEntries(entries.filter((_, place) => place !== index))}
          >
            Remove result
          </Button>
        </div>
      ))}
      <div className="actions">
        <Button variant="ghost" disabled={entries.length >= 100} onClick={intoNewRow(() => add())}>
          Add result
        </Button>
        <Select
          aria-label="Add catalog result"
          none="Choose catalog item"
          options={catalog}
          value=""
          onChange={(value) => {
            // The select hands over a value, so the item itself is looked up again. A value that
            // matches no item, such as the placeholder, adds nothing.
            const good = catalog.find((item) => item.id === value)
            if (good) add(lootFromCatalog(good))
          }}
        />
      </div>
      <FormEntry label="Selected result (physical roll or DM choice)">
        <Select
          none="Not resolved"
          options={entries.map(({ loot }, index) => ({
            value: index,
            label: `${index + 1}. ${loot.name} × ${loot.quantity}`,
          }))}
          value={selected}
          onChange={(value) => set({ selected: value === '' ? null : value })}
        />
      </FormEntry>
      <TableRoll open={open} table={table} />
    </fieldset>
  )
}

function TableRoll({ open, table }: { open: OpenEncounter; table: EncounterLootTable }) {
  const { prefs } = usePreferences()
  // Undefined means that no total has been typed, which blocks a manual roll.
  const [typed, setTyped] = useState<number>()
  const { id, name } = table
  const isManual = prefs.rollMode === 'manual'
  // The roll request carries the table's id but not its results, so unsaved edits would have no
  // part in the draw. A manual roll also needs a total; a roll by the app doesn't.
  const isUnready = open.isDirty || open.isRollPending || (isManual && typed === undefined)
  const roll = async () => {
    // A total left over from manual mode is ignored once the preference changes, and null is sent
    // in its place.
    const total = isManual ? (typed ?? null) : null
    // The typed total is cleared only after a successful roll, so that a failed one can be tried
    // again without typing it anew.
    if (await open.roll({ tableId: id, manual: isManual, total })) setTyped(undefined)
  }
  return (
    <>
      {isManual && (
        <FormEntry label={`Physical table total (1–${lootTableWeight(table)})`}>
          <NumberInput
            nullable
            min={1}
            max={lootTableWeight(table)}
            aria-label={`${name} physical table total`}
            value={typed}
            onChange={setTyped}
          />
        </FormEntry>
      )}
      <div className="actions">
        <Button variant="secondary" disabled={isUnready} onClick={() => void roll()}>
          {isManual ? 'Record physical loot-table roll' : 'Roll saved loot table'}
        </Button>
        <Button
          variant="danger"
          onClick={() => open.change((now) => ({ ...now, tables: now.tables.filter((other) => other.id !== id) }))}
        >
          Remove table
        </Button>
      </div>
    </>
  )
}
