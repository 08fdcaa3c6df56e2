import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import { encounterDetailPoller } from '#ledger/encounters/encounter-request.ts'
import { failureText } from '#platform/failure-text.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapCombatHud, MapCombatOrder } from '#model/records/world/map-combat.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { fallenTokens, mapCombatHud, type TurnMovement, turnMovement } from '#model/rules/maps/map-combat.ts'
import { isActingToken } from '#model/rules/maps/movement.ts'
import { createSharedPoller, type PollSubscriber } from '#platform/poller.ts'
import { loadMapNews } from '#rooms/resume-room.ts'
import { usePlayerPreview } from '#shell/preview/use-player-preview.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { TurnStatus } from '../tools/scene-tool.ts'

/** The encounter as the DM's map needs it. */
export type SeenEncounter = Pick<EncounterDetail, 'id' | 'revision' | 'status' | 'readOnly' | 'body'>

/** The fight on a map, read once for everything that shows it. */
export interface MapFight {
  /** One is shown here, whether this device can read it or not. */
  isOn: boolean
  /** It is being read for the first time. */
  isReading: boolean
  hud: MapCombatHud | undefined
  /** The DM has taken an encounter to this map, or is about to. */
  isBound: boolean
  /** What the DM reads. */
  encounter: SeenEncounter | undefined
  /** What players read; null while the DM shows none. */
  order: MapCombatOrder | null | undefined
  /** Why it couldn't be read the last time. What was known stays. */
  fault: string | undefined
  /** What a player may do with tokens now. */
  movement: TurnMovement
  /** Whose turn the tokens show. */
  turn: TurnStatus | undefined
}

const pollMs = 3000

export function useMapFight(map: MapRecord, table: CampaignTable, seat: Seat): MapFight {
  const isDm = seat.role === 'dm'
  const { joined, code, seatId } = useRoomLink()
  const isPreviewing = usePlayerPreview() !== null
  const { combat, tabletop } = readWorld(table.journal.world)
  const binding = isDm && combat?.mapId === map.id ? combat : undefined
  const shown = tabletop?.presentation?.mapId === map.id ? tabletop.presentation.id : undefined
  const follows = !isDm && joined && !isPreviewing && shown !== undefined

  const encounter = useEncounterOnMap(binding?.encounterId)
  // Once its loot is given, nothing is left to do: the map is free for the next one.
  const isOver = encounter.value?.status === 'awarded'
  const fought = isOver ? undefined : encounter.value
  const order = useFollowed<MapCombatOrder | null>(
    follows ? [code, seatId, map.id, shown].join(' ') : undefined,
    (subscriber) =>
      createSharedPoller(async () => (await loadMapNews()).readCombatOrder(map.id)).subscribe('order', subscriber),
  )
  const movement = useMemo(() => turnMovement(map, order.value ?? undefined), [map, order.value])
  const told = isDm ? encounter : order
  return {
    isOn: isDm ? binding?.phase === 'active' && !isOver : shown !== undefined && order.value !== null,
    isReading: (isDm ? binding !== undefined : follows) && told.value === undefined && !told.fault,
    hud: isDm ? fought && mapCombatHud(map, fought) : hudOf(order.value),
    isBound: binding !== undefined && !isOver,
    encounter: fought,
    order: order.value,
    fault: told.fault,
    movement,
    turn: isDm ? actingTurn(map, encounter.value) : movement,
  }
}

/** The encounter with that id, as it is played on maps. */
export function useEncounterOnMap(id: string | undefined): Told<SeenEncounter> {
  return useFollowed<SeenEncounter>(id, ({ onResult, ...subscriber }) =>
    encounterDetailPoller.subscribe(id ?? '', {
      ...subscriber,
      onResult: ({ id: known, revision, status, readOnly, body }) =>
        onResult({ id: known, revision, status, body, ...(readOnly && { readOnly }) }),
    }),
  )
}

function hudOf(order: MapCombatOrder | null | undefined): MapCombatHud | undefined {
  if (!order) return undefined
  const { entries, ...hud } = order
  const acting = entries.find(({ active }) => active)
  return { ...hud, ...(acting && { activeTokenId: acting.tokenId }) }
}

/** The DM sees whoever acts, hidden or not. */
function actingTurn({ tokens = [] }: MapRecord, encounter: SeenEncounter | undefined): TurnStatus | undefined {
  if (!encounter) return undefined
  const { id, body, status } = encounter
  const fallen = fallenTokens(tokens, encounter).map((token) => token.id)
  if (status !== 'active') return { combat: false, myTurn: true, fallen }
  const acting = tokens.find((token) => isActingToken(token, id, body.activeId))
  return { combat: true, myTurn: false, fallen, acting: acting && { tokenId: acting.id, label: acting.label } }
}

interface Told<Value> {
  value?: Value
  fault?: string | undefined
}

/**
 * What somebody tells again and again, for as long as the scope lasts. It is another object only when there is news; a
 * read that fails leaves what is known.
 */
function useFollowed<Value>(
  scope: string | undefined,
  follow: (subscriber: PollSubscriber<Value>) => () => void,
): Told<Value> {
  const [told, setTold] = useState<Told<Value> & { scope?: string }>({})
  const start = useEffectEvent(follow)
  useEffect(() => {
    if (scope === undefined) return undefined
    const tell = (news: Told<Value>) =>
      setTold((before) => {
        const known = before.scope === scope ? before : { scope }
        const next = { ...known, fault: undefined, ...news }
        return sameParts(next, before) ? before : next
      })
    return start({
      intervalMs: pollMs,
      onResult: (value) => tell({ value }),
      onError: (error) => tell({ fault: failureText(error, 'The encounter could not be read.') }),
    })
  }, [scope])
  return told.scope === scope ? told : nothing
}

const nothing = {}
