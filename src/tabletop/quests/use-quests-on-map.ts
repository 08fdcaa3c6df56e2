import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { QuestArea } from '#model/records/quests/quest.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { type QuestOnMap, questMapMarkers } from '#model/rules/quests/quest-map.ts'
import { type Store, useOwnStore } from '#platform/store.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import type { Seat } from '#storage/device/seat.ts'

/** Which quests are drawn beside the chosen one, and what of them. */
interface QuestView {
  filter: 'all' | 'followed' | 'none'
  markers: boolean
  areas: boolean
}

export type Circle = Pick<QuestArea, 'x' | 'y' | 'r'>

/** By the area's key, where the DM has it until that is saved. */
type AreaMoves = ReadonlyMap<string, Circle>

export interface QuestsOnMap {
  list: readonly QuestOnMap[]
  view: QuestView
  change: (part: Partial<QuestView>) => void
  chosenId: string
  /** Chooses a quest and brings all of it into sight. */
  choose: (questId: string) => void
  /** The quest that is to be brought into sight, as soon as the map can show it. */
  sought: Store<{ mapId: string; questId: string } | undefined>
  moves: Store<AreaMoves>
}

const none: readonly QuestOnMap[] = []

/** The quests that have something on the map. For players there is nothing to choose from where they know of none. */
export function useQuestsOnMap(map: MapRecord, seat: Seat, linkedId: string | undefined, open: () => void) {
  const find = useCallback((table: CampaignTable) => questMapMarkers(table, map, seat), [map, seat])
  const list = useLedgerValue(find) ?? none
  const [view, setView] = useState<QuestView>({ filter: 'all', markers: true, areas: true })
  const [chosenId, setChosenId] = useState('')
  const sought = useOwnStore<{ mapId: string; questId: string } | undefined>(() => undefined)
  const moves = useOwnStore<AreaMoves>(() => new Map())
  const choose = (questId: string) => {
    const go = () => {
      setChosenId(questId)
      sought.write({ mapId: map.id, questId })
    }
    // The panel may have something of the one before that isn't saved.
    if (questId === chosenId) go()
    else runWithContextGuard(go)
  }
  const link = list.some(({ quest }) => quest.id === linkedId) ? `${map.id}|${linkedId}` : undefined
  const lastLink = useRef<string>(undefined)
  const follow = useEffectEvent(() => {
    if (!linkedId || !link || link === lastLink.current) return
    lastLink.current = link
    choose(linkedId)
    open()
  })
  useEffect(() => follow(), [link])
  const quests: QuestsOnMap = {
    list,
    view,
    change: (part) => setView({ ...view, ...part }),
    chosenId,
    choose,
    sought,
    moves,
  }
  return seat.role === 'dm' || list.length > 0 ? quests : undefined
}
