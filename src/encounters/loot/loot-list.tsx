/*
 * Lists the loot of an encounter and lets the DM select lines, assign them to a purse or the
 * treasure pool, and add more, either blank or copied from the device's catalog. The loot itself
 * belongs to the encounter and is altered by handing updater functions to `change`, while the
 * selection, the status notice and the catalog search are local state. Bulk actions and the row
 * for a single line both end in `reassignLoot`, so recipients follow the same rules either way.
 * Added lines go through one function that creates the id first, which lets the new name field be
 * focused once its row is on the page.
 */
import { Plus } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { countOf } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { type EncounterLoot, newLootRow } from '#model/records/encounters/encounter-loot.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { reassignLoot } from '#model/rules/encounters/loot-review.ts'
import { listHint } from '#shell/pasted-lines.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { bestFirst, matcher } from '#model/base/search.ts'
import { FormEntry } from '../form-entry.tsx'
import { lootFromCatalog, mostLoot, useLootNaming } from './catalog-loot.ts'
import { lootNameFieldId, LootRow } from './loot-row.tsx'
import { recipientChoices } from './recipient-select.tsx'

/** The treasure pool's fund can be chosen where the party has several. */
interface PoolChoice {
  /**
   * The order matters: the first fund is the default, which receives everything in `assignAll` and
   * is labelled as the campaign default in `PoolFund`.
   */
  funds: readonly Purse[]
  /**
   * Undefined while there is no fund to use; the pool buttons then get a hint as the reason that
   * they are off.
   */
  fund: Purse | undefined
}

interface LootListProps {
  encounter: Encounter
  purses: readonly Purse[]
  pool: PoolChoice
  isInReview: boolean
  /**
   * Takes a function from the current encounter to the next one, so that updates don't have to
   * rely on the encounter that was rendered last.
   */
  change: OpenEncounter['change']
}

/** Everything that was found but the coins, and who gets what. */
export function LootList({ encounter, purses, pool, isInReview, change }: LootListProps) {
  const { loot } = encounter
  const nameLoot = useLootNaming()
  // Ids and not lines, so a selection survives edits to a line. An id may outlive its line: after
  // one of three chosen items is removed, the set still holds three ids, but `selected` below
  // finds two lines. Count `selected`, not this set.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const [notice, setNotice] = useState('')
  const selected = loot.filter(({ id }) => chosen.has(id))
  // Stays the same function between renders, so that it gives the memoized `LootRow` no reason to
  // render again. The updater form reads the newest set, which is why the dependency list can be
  // empty.
  const select = useCallback(
    (id: string, isSelected: boolean) =>
      setChosen((now) => new Set(isSelected ? [...now, id] : [...now].filter((other) => other !== id))),
    [],
  )
  // Shared by the bulk actions. It takes the ids from the lines it is given, hands them to
  // `reassignLoot` with the loot as it is at that moment, then reports the result and clears the
  // selection.
  const assign = (lines: readonly EncounterLoot[], target: { purseId: string } | { pool: true }) => {
    change((now) => ({ ...now, loot: reassignLoot(now.loot, new Set(lines.map(({ id }) => id)), target) }))
    const items = countOf(lines.length, 'item')
    // False for the pool, which picks the second wording below. A purse id that isn't among
    // `purses` still gets a sentence, with “the recipient” in place of a name.
    const name = 'purseId' in target && (purses.find(({ id }) => id === target.purseId)?.name ?? 'the recipient')
    const what = name ? `Assigned ${items} to ${name}.` : `Sent ${items} to the treasure pool.`
    setNotice(`${what} Save the review, then transfer once.`)
    setChosen(new Set())
  }
  const [party] = pool.funds
  const assignAll = () => {
    // Without a party fund nothing is changed, neither items nor coins; the notice is the only
    // effect.
    if (!party) return setNotice('Create a party fund in this campaign first.')
    assign(loot, { purseId: party.id })
    // Coins go to one purse here, so an earlier `coinSplit` is taken out in the same step that
    // sets `coinPurseId`. Otherwise the encounter would carry both.
    change(({ coinSplit: _, ...now }) => ({ ...now, coinPurseId: party.id }))
    // Has to come after `assign`, which sets a notice of its own about the items alone. The last
    // one set is the one shown.
    setNotice(`Assigned everything, coins too, to ${party.name}. Save the review, then transfer once.`)
  }
  // Id of the line that was last added by the custom loot button. Catalog items don't set it, so
  // the focus stays in the search while several are added.
  const [newId, setNewId] = useState<string>()
  // Runs after the new row is rendered, when its input can be found by id. It depends on `newId`
  // alone, so later edits don't pull the focus back to that field.
  useEffect(() => {
    const field = newId && document.getElementById(lootNameFieldId(newId))
    if (!(field instanceof HTMLInputElement)) return
    field.focus()
    field.select()
  }, [newId])
  // The id is made outside the updater and the line is returned, so callers know at once which
  // line was added. Given fields override those of the blank row, and the line goes to the end of
  // the list.
  const add = (fields: Partial<EncounterLoot> = {}) => {
    const line = { ...newLootRow(randomId()), ...fields }
    change((now) => ({ ...now, loot: [...now.loot, line] }))
    return line
  }
  const poolHint = pool.fund ? undefined : 'Add a party fund before sending items to the treasure pool.'
  return (
    <>
      {loot.length > 0 && (
        <div className="award-picked" role="group" aria-label="Selected loot">
          <label className="checkbox-row">
            <input
              type="checkbox"
              className="checkbox-box"
              ref={(box) => {
                // HTML has no attribute for the half-checked state, so it is set on the element.
                // The inline ref is a new function at each render and therefore runs again each
                // time: with 2 of 5 selected the box is indeterminate, with 5 of 5 it is plainly
                // checked.
                if (box) box.indeterminate = selected.length > 0 && selected.length < loot.length
              }}
              checked={selected.length === loot.length}
              onChange={({ currentTarget }) =>
                setChosen(new Set(currentTarget.checked ? loot.map(({ id }) => id) : []))
              }
            />
            <span className="checkbox-text small">
              Select all
              <span className="checkbox-hint figure" role="status">
                {selected.length} of {loot.length} selected
              </span>
            </span>
          </label>
          <Select
            aria-label="Assign selected to…"
            disabled={selected.length === 0}
            none="Assign selected to…"
            options={recipientChoices(purses)}
            value=""
            onChange={(purseId) => purseId && assign(selected, { purseId })}
          />
          <Button
            variant="secondary"
            disabled={selected.length === 0}
            offBecause={poolHint}
            onClick={() => assign(selected, { pool: true })}
          >
            Send selected to treasure pool
          </Button>
        </div>
      )}
      <ol className="award-items">
        {loot.map((line, index) => (
          <LootRow
            key={line.id}
            line={line}
            place={index + 1}
            purses={purses}
            poolFund={pool.fund?.name ?? null}
            isSelected={chosen.has(line.id)}
            onSelect={select}
            isInReview={isInReview}
            nameLoot={nameLoot}
            room={mostLoot - loot.length}
            change={change}
          />
        ))}
      </ol>
      <div className="actions award-others">
        <Button variant="ghost" disabled={loot.length >= mostLoot} onClick={() => setNewId(add().id)}>
          <Plus className="ico" aria-hidden /> Add custom loot
        </Button>
        <Button variant="ghost" onClick={assignAll}>
          Assign all to party inventory
        </Button>
        <Button
          variant="ghost"
          disabled={loot.length === 0}
          offBecause={poolHint}
          onClick={() => assign(loot, { pool: true })}
        >
          Send all items to the treasure pool
        </Button>
      </div>
      <p role="status" className="small">
        {notice}
      </p>
      <p className="small hint">
        {listHint} “Assign all to party inventory” makes the items ordinary holdings of the party fund. “Send all items
        to the treasure pool” puts them in the party fund <strong>and</strong> opens them for Need / Greed / Pass
        claims.
        {!pool.fund && ' The treasure pool needs a party fund in this campaign.'}
      </p>
      <PoolFund encounter={encounter} pool={pool} change={change} />
      <CatalogLoot onAdd={(fields) => setNotice(`Added ${add(fields).name}.`)} />
    </>
  )
}

/**
 * The field exists only while `PoolFund` has something to ask, so looking it up by this id can
 * find nothing.
 */
export const poolFundFieldId = 'award-pool-fund'

function PoolFund({ encounter, pool, change }: Pick<LootListProps, 'encounter' | 'pool' | 'change'>) {
  const { funds, fund } = pool
  // Choosing this fund removes `poolFundId` instead of storing it. The encounter then follows
  // whichever fund comes first, even if that changes later.
  const usualId = funds[0]?.id
  // The encounter names a fund that the campaign no longer offers. The selection is then shown
  // empty and invalid, although `pool.fund` may already hold a fallback.
  const isLost = encounter.poolFundId !== undefined && !funds.some(({ id }) => id === encounter.poolFundId)
  // Nothing to ask while no line goes to the pool, or while there is no real choice. A lost fund
  // is shown even if a single fund remains, since the stored id has to be replaced.
  if (!encounter.loot.some((line) => line.pool) || (funds.length < 2 && !isLost)) return null
  return (
    <FormEntry label="Treasure pool fund">
      <Select
        id={poolFundFieldId}
        aria-invalid={isLost}
        prompt="Choose a party fund"
        options={funds.map(({ id, name }) => ({
          value: id,
          label: `${name} (party fund${id === usualId ? ' · campaign default' : ''})`,
        }))}
        value={isLost ? '' : fund?.id}
        onChange={(poolFundId) =>
          change(({ poolFundId: _, ...now }) => (poolFundId === usualId ? now : { ...now, poolFundId }))
        }
      />
    </FormEntry>
  )
}

/** Goods of this device's catalog, which become loot as copies. */
function CatalogLoot({ onAdd }: { onAdd: (fields: Partial<EncounterLoot>) => void }) {
  // Mirrors the fold, so the catalog is read and searched only while it is open. Closing it
  // unmounts the search and forgets the text.
  const [isOpen, setOpen] = useState(false)
  return (
    <Disclosure
      variant="inline"
      className="encounter-fold"
      summary="Add items from your current catalog"
      onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
    >
      {isOpen && <CatalogSearch onAdd={onAdd} />}
    </Disclosure>
  )
}

function CatalogSearch({ onAdd }: { onAdd: (fields: Partial<EncounterLoot>) => void }) {
  const catalog = useDeviceGoods()?.catalog ?? []
  const [search, setSearch] = useState('')
  const match = matcher(search)
  // Services are scored 0 without asking the matcher, whatever their name. At most 20 buttons are
  // shown, so of 35 entries found the first 20 in `bestFirst` order remain.
  const found = bestFirst(catalog, ({ name, service }) => (service ? 0 : match(name))).slice(0, 20)
  return (
    <div className="award-stack">
      <FormEntry label="Find catalog item">
        <TextInput value={search} onChange={setSearch} />
      </FormEntry>
      <p className="small hint">
        Catalog items are copied into the encounter with their notes and value. Your current device campaign supplies
        this catalog.
      </p>
      <div className="actions">
        {found.map((good) => (
          <Button key={good.id} variant="secondary" onClick={() => onAdd(lootFromCatalog(good))}>
            <FantasyIcon
              entry={{ kind: 'items', name: good.name, catalogId: good.id }}
              size={20}
              className="fantasy-icon--plain"
            />{' '}
            Add {good.name}
          </Button>
        ))}
      </div>
    </div>
  )
}
