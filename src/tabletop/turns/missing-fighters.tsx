import { useState } from 'react'
import { joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tokensWithoutTurn } from '#model/rules/maps/map-combat.ts'
import { Button } from '#ui/controls/button.tsx'
import { addTokensToInitiative } from './initiative-changes.ts'
import type { MapFight } from './use-map-fight.ts'
import './turns.css'

interface MissingFightersProps {
  map: MapRecord
  table: CampaignTable
  fight: Pick<MapFight, 'encounter'>
}

/** Tells the DM which players on the map the fight would leave waiting for a turn, and lets them join. */
export function MissingFighters({ map, table, fight: { encounter } }: MissingFightersProps) {
  const [isBusy, setBusy] = useState(false)
  const missing =
    encounter?.status === 'active' && !encounter.readOnly
      ? tokensWithoutTurn(table, map, encounter.body.combatants)
      : []
  if (!encounter || missing.length === 0) return null
  const join = async () => {
    setBusy(true)
    await addTokensToInitiative(map, encounter.id, missing)
    setBusy(false)
  }
  const isOne = missing.length === 1
  return (
    <div role="status" className="map-missing">
      <p>
        <strong>{joinNames(missing.map(({ label }) => label))}</strong> {isOne ? 'isn’t' : 'aren’t'} in the turn order
        and can’t move.
      </p>
      <Button disabled={isBusy} onClick={() => void join()}>
        Add to initiative
      </Button>
    </div>
  )
}
