/*
 * Shows the DM one map as the shared party or a single character would see it. The chosen audience
 * goes to a hook that filters the tokens, works out the vision sources and puts what decides the
 * picture into one text key. An effect on that key loads a published frame or draws a new picture,
 * and hands it over as an object URL. Address and error count only while their key is the current
 * one.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { mapAssetBlob } from '#contract/maps/map-asset.ts'
import { failureText } from '#platform/failure-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { visionSources } from '#model/rules/maps/sight.ts'
import { tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { isCharacterVisible } from '#model/rules/party/character-placement.ts'
import { isNewest } from '#model/view/world/missing-frames.ts'
import { needsProtectedPlayerView, playerMapView } from '#model/view/world/player-map-view.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { loadMapAsset } from '#rooms/map-assets.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { mapPicture, renderPlayerView } from './render-player-view.ts'
import './player-view-preview.css'

const party = 'party'

/** What the whole party or one character sees of a map, for the DM to look at. Nothing of it is stored or sent. */
export function PlayerViewPreview({ map, table }: { map: MapRecord; table: CampaignTable }) {
  const [audience, setAudience] = useState(party)
  const characters = pursesToChoose(table).filter(
    (purse) => purse.kind === 'character' && isCharacterVisible(table, purse),
  )
  // A chosen character can drop out of the list while the state still holds its id; the view then
  // falls back to the party.
  const shown = useAudienceView(table, map, characters.some(({ id }) => id === audience) ? audience : party)
  const { grid } = map
  return (
    <section aria-label="Player-view preview" className="player-view">
      <SelectField
        label="Preview audience"
        options={[{ value: party, label: 'Shared party / optional display' }, ...characters]}
        value={audience}
        onChange={setAudience}
      />
      {!map.visible && <p>This map is private. Players cannot open it until shared.</p>}
      {shown.address ? (
        <div className="player-view-picture">
          <img src={shown.address} alt={`Player view of ${map.name}`} />
          {grid &&
            shown.tokens.map((token) => {
              // The point is a fraction of the picture, so 0.25 becomes 25% and a label keeps its
              // place at any displayed size.
              const { x, y } = tokenImagePoint(grid, token)
              return (
                <span key={token.id} style={{ left: `${x * 100}%`, top: `${y * 100}%` }}>
                  {token.label}
                </span>
              )
            })}
        </div>
      ) : (
        <p role="status">{shown.error || 'Preparing player visibility…'}</p>
      )}
      <p className="small hint">
        Shows saved exploration and current vision. Remote players receive protected still images for concealed scenes,
        including animated maps.
      </p>
    </section>
  )
}

function useAudienceView(table: CampaignTable, map: MapRecord, audience: string) {
  const isParty = audience === party
  const viewer = { role: 'player', purseIds: isParty ? [] : [audience] } as const
  // Drops character tokens whose purse is gone or not visible to players; tokens of other kinds
  // stay.
  const tokens = map.tokens?.filter(({ kind, entityId = '' }) => {
    const purse = findById(table.purses, entityId)
    return kind !== 'character' || (purse !== undefined && isCharacterVisible(table, purse))
  })
  // View and sources both start from this copy, so a hidden character is left out of both.
  const copy = { ...map, ...(tokens && { tokens }) }
  const view = playerMapView(table, copy, viewer, isParty)
  const sources = visionSources(table, copy, viewer, isParty)
  const settings = mapTabletopSettings(map)
  const frame = mapTabletopSettings(view).frames.find((each) => isNewest(settings, each))
  // The sources may be a new array on each render; as text they compare by content, so the effect
  // runs again only when something differs.
  const key = JSON.stringify([
    getActiveCampaignId(),
    map.id,
    map.image,
    settings.revision,
    settings.drawing,
    settings.media?.id,
    audience,
    sources,
  ])
  const [drawn, setDrawn] = useState({ key: '', address: '', error: '' })
  // An effect event reads the latest map, frame and sources, so the key alone decides when to
  // draw.
  const draw = useEffectEvent(async () => {
    if (!needsProtectedPlayerView(settings)) return mapPicture(map).read()
    // Players have it already.
    const file = frame && (await loadMapAsset(map.id, frame.media).catch(() => undefined))
    // A frame that is absent or fails to load leads to drawing the picture here.
    return mapAssetBlob(file ?? (await renderPlayerView(mapPicture(map), copy, sources)))
  })
  useEffect(() => {
    let address = ''
    let isLeft = false
    draw().then(
      (file) => {
        // Cleanup has already run by now, so an address made here would never be revoked.
        if (isLeft) return
        address = URL.createObjectURL(file)
        setDrawn({ key, address, error: '' })
      },
      (fault: unknown) =>
        !isLeft && setDrawn({ key, address: '', error: failureText(fault, 'Player preview unavailable.') }),
    )
    return () => {
      isLeft = true
      URL.revokeObjectURL(address)
    }
  }, [key])
  // After the key changes, the state still holds an address that cleanup revoked; until the new
  // picture is there, the waiting text shows instead.
  const { address, error } = drawn.key === key ? drawn : { address: '', error: '' }
  return { address, error, tokens: view.tokens?.filter(({ visibility }) => visibility === 'party') ?? [] }
}
