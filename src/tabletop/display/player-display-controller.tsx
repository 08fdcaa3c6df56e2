import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerValue, useRoomLink } from '#ledger/use-ledger.ts'
import { useChanged } from '#platform/use-changed.ts'
import { useUnseenNews } from '#maps/sight/use-unseen-news.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CombatPresentation } from '#model/records/world/combat-presentation.ts'
import { defaultPlayerDisplaySettings, type PlayerDisplaySettings } from '#model/records/world/player-display.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { combatStatus } from '#model/rules/maps/map-combat.ts'
import { needsProtectedPlayerView } from '#model/view/world/player-map-view.ts'
import { buildPlayerDisplayFrame, mayShowRollOnDisplay } from '#model/view/world/player-display.ts'
import { subscribeRolls } from '#platform/roll-bus.ts'
import { getSeat } from '#storage/device/seat.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { openPlayerDisplayWindow } from './open-display-window.ts'
import { onPlayerDisplayAsked, type PlayerDisplayRequest } from './player-display-button.tsx'
import { type OfferedDisplay, PlayerDisplayDialog } from './player-display-dialog.tsx'
import { useDisplayEncounter } from './use-display-encounter.ts'
import { useDisplayLine } from './use-display-line.ts'
import { useDisplayPicture, type WantedPicture } from './use-display-picture.ts'

type Section = Pick<PlayerDisplaySettings, 'zoom' | 'panX' | 'panY'>
type Told = Pick<PlayerDisplaySettings, 'combatantIds' | 'showHp' | 'showConditions' | 'showLoot'>

const { zoom, panX, panY } = defaultPlayerDisplaySettings
const wholeMap: Section = { zoom, panX, panY }

interface Choices extends PlayerDisplaySettings {
  /** How the maps shown before were left: part of one may be out of sight on purpose, whenever it is shown again. */
  sections: Readonly<Record<string, Section>>
  /** What was told of the encounters shown before: the table comes back to one after a letter, or from a second fight. */
  told: Readonly<Record<string, Told>>
}

/** What the DM had chosen before they looked at a player's view, or lent the device: the table goes on with it afterwards. */
let waiting: { place: string; settings: Choices } | undefined

/**
 * Drives the display at the table from the DM's window, whatever screen is open there. Its choices live as long as it does:
 * another campaign, seat or room begins with a blank display.
 */
export function PlayerDisplayController() {
  const code = useRoomLink().code ?? 'device'
  const place = `${getActiveCampaignId()}:${code}`
  const [settings, setSettings] = useState<Choices>(
    waiting?.place === place ? waiting.settings : { ...defaultPlayerDisplaySettings, sections: {}, told: {} },
  )
  const leave = useEffectEvent(() => {
    waiting = isPreviewing() || getSeat().handedOver ? { place, settings } : undefined
  })
  useEffect(() => () => leave(), [])
  const [isOpen, setOpen] = useState(false)
  const [offered, setOffered] = useState<OfferedDisplay>()
  const [error, setError] = useState('')
  const { line, join, takeOver } = useDisplayLine()
  const { mapId, encounterId, paused } = settings
  const encounter = useDisplayEncounter(encounterId, code, () => line !== undefined || (isOpen && !document.hidden))

  const change = useCallback((changes: Partial<PlayerDisplaySettings>) => {
    setSettings((now) => {
      return { ...now, ...turnToFight(now, changes.encounterId), ...turnTo(now, changes.mapId), ...changes }
    })
  }, [])

  const isShowing = line !== undefined && !paused
  useUnseenNews(() => isShowing && line.isHeard())
  const picture = useDisplayPicture(
    useLedgerValue(useCallback((table) => (isShowing ? wantedPicture(table, mapId) : undefined), [isShowing, mapId])),
  )
  const { detail } = encounter
  const hasLeft =
    useFightLeft(encounterId, `${detail?.body.round} ${detail?.body.activeId}`) && detail?.status === 'active'
  const shownCombat = useLedgerValue(shownFight)
  const fought = shownCombat?.mapId === mapId ? shownCombat.encounterId : undefined
  if (useChanged(fought)) {
    // The next fight on a map takes the place of one that is over.
    if (fought !== undefined && detail && (hasLeft || combatStatus(detail.status) === 'concluded'))
      change({ encounterId: fought })
  }
  const ground = shownCombat?.encounterId === encounterId ? shownCombat.mapId : undefined
  const [last, setLast] = useState({ encounterId, ground })
  if (last.encounterId !== encounterId || (ground !== undefined && ground !== last.ground)) {
    setLast({ encounterId, ground })
    // The table follows its fight to another map, unless it looks elsewhere.
    if (last.encounterId === encounterId && last.ground === mapId) change({ mapId: ground })
  }
  const frame = useLedgerValue(
    useCallback(
      (table) => {
        const shown = hasLeft ? { ...detail, status: 'review' as const } : detail
        return line && buildPlayerDisplayFrame(table, shown, settings, code)
      },
      [line, detail, hasLeft, settings, code],
    ),
  )
  const { image } = picture
  useEffect(() => {
    if (frame) line?.show(frame.map && image ? { ...frame, map: { ...frame.map, image } } : frame)
  }, [line, frame, image])

  const open = useEffectEvent((asked: PlayerDisplayRequest) => {
    const ground = shownCombat?.encounterId === asked.encounterId ? shownCombat?.mapId : undefined
    const { mapId: map = ground ?? mapId, encounterId: fight = encounterId } = asked
    const wanted = { mapId: map, encounterId: fight }
    const isOther = (mapId !== '' && mapId !== map) || (encounterId !== '' && encounterId !== fight)
    // Who opens the controls while preparing the next room leaves the table what it looks at.
    const isAsked = isOther && !paused
    setOffered(isAsked ? wanted : undefined)
    if (!isAsked) change(wanted)
    setError('')
    setOpen(true)
    void takeOver()
  })
  useEffect(() => onPlayerDisplayAsked((request) => open(request)), [])

  const throwDice = useEffectEvent((...[roll, origin]: Parameters<Parameters<typeof subscribeRolls>[0]>) => {
    const { table } = getSnapshot()
    if (origin === 'table' && table && mayShowRollOnDisplay(table, roll.characterId ?? '')) line?.throwDice(roll)
  })
  useEffect(() => subscribeRolls((roll, origin) => throwDice(roll, origin)), [])

  const start = (asTab: boolean) => {
    setError('')
    try {
      join((sessionId) => openPlayerDisplayWindow(sessionId, asTab))
    } catch (fault) {
      setError(failureText(fault, 'Display unavailable in this browser.'))
    }
  }

  if (!isOpen) return null
  return (
    <PlayerDisplayDialog
      settings={settings}
      offered={offered}
      code={code}
      encounter={encounter}
      isDriving={line !== undefined}
      isHeard={() => line?.isHeard() ?? false}
      errors={[picture.error, error]}
      onChange={change}
      onStart={start}
      onClose={() => setOpen(false)}
    />
  )
}

/**
 * An encounter is told of as it was left. Another begins with nothing told of it, but who of the party goes on fighting
 * where players see it.
 */
function turnToFight(now: Choices, next = now.encounterId): Partial<Choices> {
  const { encounterId, combatantIds, showHp, showConditions, showLoot, told } = now
  if (next === encounterId) return {}
  const { table } = getSnapshot()
  const isSeen = table && shownFight(table)?.encounterId === next
  const known = isSeen ? combatantIds.filter((id) => mayShowRollOnDisplay(table, id)) : []
  return {
    told: { ...told, [encounterId]: { combatantIds, showHp, showConditions, showLoot } },
    ...(told[next] ?? { combatantIds: known, showHp: false, showConditions: false, showLoot: false }),
  }
}

/** Another map is seen whole, or as it was left. */
function turnTo({ mapId, zoom, panX, panY, sections }: Choices, next = mapId): Partial<Choices> {
  if (next === mapId) return {}
  return { sections: { ...sections, [mapId]: { zoom, panX, panY } }, ...(sections[next] ?? wholeMap) }
}

/**
 * Whether an encounter was the last one on a map: for the table it is over then, though many a DM never concludes it, unless
 * they go on taking turns without the map.
 */
function useFightLeft(encounterId: string, turn: string): boolean {
  const now = useLedgerValue(({ journal }) => journal.world?.combat?.encounterId)
  const [known, setKnown] = useState<{ now: string | undefined; last?: string | undefined; turn: string }>({
    now,
    turn,
  })
  const fights = known.now === now ? known : { now, last: known.now ?? known.last, turn }
  if (fights !== known) setKnown(fights)
  return encounterId === fights.last && encounterId !== now && turn === fights.turn
}

/** The fight that players see on a map. */
function shownFight({ journal }: CampaignTable): CombatPresentation | undefined {
  const { combat, maps } = readWorld(journal.world)
  const isShown = combat?.phase === 'active' && combat.showPlayers && findById(maps, combat.mapId)?.visible
  return isShown ? combat : undefined
}

/** What the screen shows of a map besides the small picture that its record has. */
function wantedPicture(table: CampaignTable, mapId: string): WantedPicture | undefined {
  const map = findById(readWorld(table.journal.world).maps, mapId)
  if (!map?.visible || !map.tabletop) return undefined
  const { media, revision, drawing, coveredRevision } = map.tabletop
  if (needsProtectedPlayerView(map.tabletop)) return { mapId, media: undefined, revision, drawing, coveredRevision }
  return media && { mapId, media, revision: 0, drawing: 0, coveredRevision: undefined }
}
