import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import { failureText } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerValue, useRoomLink } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { defaultPlayerDisplaySettings, type PlayerDisplaySettings } from '#model/records/world/player-display.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { needsProtectedPlayerView } from '#model/view/world/player-map-view.ts'
import { buildPlayerDisplayFrame, mayShowRollOnDisplay, partyMapView } from '#model/view/world/player-display.ts'
import { subscribeRolls } from '#platform/roll-bus.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { type DisplayController, openDisplayLine } from './display-line.ts'
import { openPlayerDisplayWindow } from './open-display-window.ts'
import { onPlayerDisplayAsked } from './player-display-button.tsx'
import { PlayerDisplayDialog } from './player-display-dialog.tsx'
import { useDisplayEncounter } from './use-display-encounter.ts'
import { useDisplayPicture, type WantedPicture } from './use-display-picture.ts'

/** Another encounter begins with nothing told of it. */
const untold = { combatantIds: [], showHp: false, showConditions: false, showLoot: false }

/**
 * Drives the display at the table from the DM's window, whatever screen is open there. Its choices live as long as it does:
 * another campaign, seat or room begins with a blank display.
 */
export function PlayerDisplayController() {
  const code = useRoomLink().code ?? 'device'
  const [settings, setSettings] = useState<PlayerDisplaySettings>(defaultPlayerDisplaySettings)
  const [isOpen, setOpen] = useState(false)
  const [error, setError] = useState('')
  const [line, setLine] = useState<DisplayController>()
  const { mapId, encounterId, paused } = settings
  const encounter = useDisplayEncounter(encounterId, code, () => line !== undefined || (isOpen && !document.hidden))

  const change = useCallback((changes: Partial<PlayerDisplaySettings>) => {
    setSettings((now) => {
      const isOther = changes.encounterId !== undefined && changes.encounterId !== now.encounterId
      return { ...now, ...(isOther && untold), ...changes }
    })
  }, [])

  const isShowing = line !== undefined && !paused
  const picture = useDisplayPicture(
    useLedgerValue(useCallback((table) => (isShowing ? wantedPicture(table, mapId) : undefined), [isShowing, mapId])),
  )
  const { detail } = encounter
  const frame = useLedgerValue(
    useCallback(
      (table) => line && buildPlayerDisplayFrame(table, detail, settings, code),
      [line, detail, settings, code],
    ),
  )
  const { image } = picture
  useEffect(() => {
    if (frame) line?.show(frame.map && image ? { ...frame, map: { ...frame.map, image } } : frame)
  }, [line, frame, image])
  useEffect(() => () => line?.close(), [line])

  useEffect(
    () =>
      onPlayerDisplayAsked(({ mapId: map, encounterId: fight }) => {
        setError('')
        change({ ...(map !== undefined && { mapId: map }), ...(fight !== undefined && { encounterId: fight }) })
        setOpen(true)
      }),
    [change],
  )

  const throwDice = useEffectEvent((...[roll, origin]: Parameters<Parameters<typeof subscribeRolls>[0]>) => {
    const { table } = getSnapshot()
    if (origin === 'table' && table && mayShowRollOnDisplay(table, roll.characterId ?? '')) line?.throwDice(roll)
  })
  useEffect(() => subscribeRolls((roll, origin) => throwDice(roll, origin)), [])

  const start = (asTab: boolean) => {
    setError('')
    try {
      const campaignId = getActiveCampaignId()
      // All displays of one window show the same.
      const driven = line ?? openDisplayLine(() => campaignId === getActiveCampaignId())
      setLine(driven)
      openPlayerDisplayWindow(driven.sessionId, asTab)
    } catch (fault) {
      setError(failureText(fault, 'Display unavailable in this browser.'))
    }
  }

  if (!isOpen) return null
  return (
    <PlayerDisplayDialog
      settings={settings}
      code={code}
      encounter={encounter}
      isHeard={() => line?.isHeard() ?? false}
      errors={[picture.error, error]}
      onChange={change}
      onStart={start}
      onClose={() => setOpen(false)}
    />
  )
}

function wantedPicture(table: CampaignTable, mapId: string): WantedPicture | undefined {
  const map = partyMapView(table, mapId)
  if (!map?.tabletop) return undefined
  const original = table.journal.world?.maps.find(({ id }) => id === mapId)
  const isCovered = original !== undefined && needsProtectedPlayerView(mapTabletopSettings(original))
  return { mapId, media: map.tabletop.media, isCovered }
}
