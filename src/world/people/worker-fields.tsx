import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { runCommand } from '#ledger/run.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { placedPeople } from '#model/rules/npcs/placed-people.ts'
import { isPresentAt } from '#model/rules/services/presence.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'

/** What somebody does at a shop, as far as their own record has to allow it. */
export interface Trade {
  /** As in “Switch on inn services”. */
  name: string
  isOn: (npc: Npc) => boolean
  /** What the record has once it is switched on. */
  on: (npc?: Npc) => Partial<Npc>
}

/** Who probably does it: the keeper, whom nobody may have described yet, or else somebody who is there. */
export function likelyWorker(shop: Shop, table: CampaignTable, isOn: Trade['isOn']): Npc | undefined {
  const { npcs } = readWorld(table.journal.world)
  const here = npcs.filter(({ id }) => isPresentAt(table, shop.locationId, id))
  const keeper = shop.keeper.trim()
  if (keeper) return [...here, ...npcs].find(({ name }) => name === keeper)
  return here.find(isOn) ?? here[0]
}

interface WorkerOptions {
  shop: Shop
  table: CampaignTable
  trade: Trade
  /** One of the world's people; any other id means somebody new. */
  chosenId: string
  choose: (npcId: string) => void
}

/** Whom the DM gives something to do at a shop. */
export function useWorker({ shop, table, trade, chosenId, choose }: WorkerOptions) {
  const { npcs } = readWorld(table.journal.world)
  const [newId, setNewId] = useState(randomId)
  // A player's character who keeps a shop isn't brought in a second time either.
  const [newName, setNewName] = useState(() =>
    [...npcs, ...table.purses].some(({ name }) => name === shop.keeper) ? '' : shop.keeper,
  )
  const [switchesOn, setSwitchesOn] = useState(true)
  const npc = findById(npcs, chosenId)
  const isOff = npc !== undefined && !trade.isOn(npc)
  return {
    table,
    trade,
    npc,
    isOff,
    choose,
    newId,
    newName,
    setNewName,
    switchesOn,
    setSwitchesOn,
    /** Brings in whoever is new, and switches on what they do. Gives their id. */
    enlist: async (): Promise<string> => {
      if (npc) {
        if (isOff && switchesOn) await runCommand({ kind: 'npc-save', before: npc, npc: { ...npc, ...trade.on(npc) } })
        return npc.id
      }
      const who = { id: newId, name: newName.trim(), description: '', locationId: shop.locationId ?? '', ...trade.on() }
      const added = { ...who, visible: true, barterAllowed: false, controllerPurseId: null }
      await runCommand({ kind: 'npc-create', npc: added, copper: 0, inventory: [] })
      // Whatever is refused after this, they are there: trying again brings in nobody else.
      choose(newId)
      setNewId(randomId())
      setNewName('')
      return newId
    },
  }
}

/** Everybody whom the DM can choose, with their place. */
export const peopleOptions = (table: CampaignTable) =>
  placedPeople(table).map(({ id, name, place }) => ({ value: id, label: name, detail: place }))

export function WorkerFields({ label, worker }: { label: string; worker: ReturnType<typeof useWorker> }) {
  const { table, trade, npc, newId } = worker
  return (
    <>
      <SearchSelectField
        label={label}
        value={npc?.id ?? newId}
        options={[{ value: newId, label: 'Somebody new' }, ...peopleOptions(table)]}
        onChange={worker.choose}
      />
      {!npc && (
        <TextField
          label="Name"
          hint="You find them in People & NPCs from then on."
          required
          maxLength={160}
          value={worker.newName}
          onChange={worker.setNewName}
        />
      )}
      {npc && worker.isOff && (
        <CheckboxRow
          label={`Switch on ${trade.name} services for ${npc.name}`}
          checked={worker.switchesOn}
          onChange={worker.setSwitchesOn}
        />
      )}
    </>
  )
}
