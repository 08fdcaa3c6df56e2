import { useLocation, useRouter } from '@tanstack/react-router'
import { useCallback, useEffect, useRef } from 'react'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { toast } from '#platform/toasts.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { useMapFight } from './use-map-fight.ts'

interface TurnNotifierProps {
  /** Where a map is open: which one. Another floor than the fight's says nothing of its turns. */
  shownMapId?: string
}

/** Tells players of their turn in a fight while they look at something else than its map, such as the sheet they roll from. */
export function TurnNotifier({ shownMapId }: TurnNotifierProps) {
  const table = useTable()
  const { maps, tabletop } = readWorld(table?.journal.world)
  const map = findById(maps, tabletop?.presentation?.mapId ?? '')
  const isAtMaps = useLocation({ select: ({ pathname }) => pathname === '/maps' })
  const isSeen = shownMapId === undefined ? isAtMaps : shownMapId === map?.id
  /** The map has told whose turn it is. */
  const isRead = useRef(false)
  useEffect(() => {
    if (isSeen) isRead.current = true
  }, [isSeen])
  const takeRead = useCallback(() => {
    const was = isRead.current
    isRead.current = false
    return was
  }, [])
  return !isSeen && table && map && <Turns table={table} map={map} takeRead={takeRead} />
}

interface TurnsProps {
  table: CampaignTable
  map: MapRecord
  /** Whether the player comes from the map, and knows; asked once. */
  takeRead: () => boolean
}

function Turns({ table, map, takeRead }: TurnsProps) {
  const router = useRouter()
  const { order, movement } = useMapFight(map, table, useSeat())
  const isKnown = order !== undefined
  const own = movement.combat && movement.myTurn ? movement.acting?.label : undefined
  useEffect(() => {
    if (!isKnown) return undefined
    if (takeRead() || own === undefined) return undefined
    const message = toast(`Your turn: ${own}`, {
      duration: 20_000,
      action: { label: 'View', onClick: () => navigateTo(router, `/maps?map=${map.id}`) },
    })
    return () => void toast.dismiss(message)
  }, [isKnown, own, takeRead, router, map.id])
  return null
}
