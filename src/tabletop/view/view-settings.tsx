/*
 * Builds the groups of the settings drawer anew on each render and hands them on together with the
 * drawer's own props. Some contents arrive as finished nodes in settings; the rest is put together
 * here from the tools, pings, quests and records passed in. Nothing is kept in state, so a press
 * or a switch takes effect through the objects and callbacks in the props. The seat decides
 * whether the sharing buttons and the exploration group appear, and the map's grid decides what
 * the combat group says.
 */
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { KindFilter, type ShownKinds } from '../frame/layers-panel.tsx'
import { MapShortcuts } from '../frame/map-shortcuts.tsx'
import { type MapSettingsGroup, SettingsDrawer, type SettingsDrawerProps } from '../frame/settings-drawer.tsx'
import { ToolNamesChoice } from '../frame/tool-names-hint.tsx'
import type { MapPings } from '../pings/map-pings.ts'
import { PingColorField } from '../pings/ping-layer.tsx'
import { QuestLayerSwitches } from '../quests/quest-layer-switches.tsx'
import type { QuestsOnMap } from '../quests/use-quests-on-map.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import type { MapViewportProps } from './viewport-props.ts'

interface ViewSettingsProps extends Pick<MapViewportProps, 'map' | 'settings'> {
  isDm: boolean
  tools: Pick<Toolbox, 'tool' | 'busy' | 'views' | 'exploration'>
  /**
   * A function, so that the view is read at the moment a button is pressed, not when the drawer
   * was last rendered.
   */
  currentView: () => Parameters<Toolbox['views']['share']>[0]
  pings: MapPings
  /**
   * When undefined, the quest switches are left out and the shortcuts are told that there are no
   * quests.
   */
  quests: QuestsOnMap | undefined
  shown: ShownKinds
  setShown: (shown: ShownKinds) => void
  /** All that stands on the map, and the way to it. */
  placed: readonly MapPlaceRecord[]
  onShow: (record: MapPlaceRecord) => void
}

/** The drawer with all settings of the map that is shown. */
export function ViewSettings({
  open,
  jump,
  onClose,
  ...rest
}: ViewSettingsProps & Omit<SettingsDrawerProps, 'groups'>) {
  // The groups are built whether or not the drawer is open. Only open, jump and onClose go to the
  // drawer itself.
  return <SettingsDrawer groups={settingsGroups(rest)} {...{ open, jump, onClose }} />
}

/**
 * The key joins kind and id, since records of different kinds stand in one list. With nothing
 * placed, the whole fold is left out instead of standing empty.
 */
function Places({ settings, placed, onShow }: ViewSettingsProps) {
  return (
    <>
      {settings.places}
      {placed.length > 0 && (
        <FoldSection title="Places on this map">
          <ul className="map-entries">
            {placed.map((record) => (
              <li key={`${record.kind}:${record.id}`}>
                <LinkButton onClick={() => onShow(record)}>{record.label}</LinkButton>
                <span className="small hint">{record.kind}</span>
              </li>
            ))}
          </ul>
        </FoldSection>
      )}
    </>
  )
}

/**
 * The order here is the order handed to the drawer. For a player the spread adds an empty list, so
 * the DM gets seven groups and a player six, with combat following players directly.
 */
function settingsGroups(props: ViewSettingsProps): MapSettingsGroup[] {
  const { map, settings, isDm, tools, currentView, pings, quests, shown, setShown } = props
  // Both wordings of the share button make the same call; map.visible changes only the label.
  // While the tools are busy, neither view button can be pressed.
  return [
    {
      id: 'this-map',
      title: 'This map',
      content: (
        <>
          {settings.thisMap}
          {isDm && (
            <div className="flex flex-wrap gap-2">
              <Button variant="secondary" disabled={tools.busy} onClick={() => tools.views.share(currentView())}>
                {map.visible ? 'Share this view' : 'Share this map with players'}
              </Button>
              <Button variant="secondary" disabled={tools.busy} onClick={() => tools.views.saveInitial(currentView())}>
                Save starting view
              </Button>
            </div>
          )}
          {settings.connected}
        </>
      ),
    },
    { id: 'places', title: 'Places & party', content: <Places {...props} /> },
    { id: 'players', title: 'Players & display', content: settings.players },
    ...(isDm ? [{ id: 'exploration', title: 'Exploration', content: tools.exploration }] : []),
    {
      id: 'combat',
      title: 'Combat',
      content: map.grid ? settings.combat : <p className="hint">This map has no combat grid.</p>,
    },
    {
      id: 'view',
      title: 'View',
      content: (
        <>
          <ToolNamesChoice />
          <PingColorField pings={pings} />
          {tools.tool === 'ping' && (
            <p className="for-keys hint">
              Keyboard: pan to a point, then press Enter to ping the center crosshair. Escape turns ping mode off.
            </p>
          )}
          <KindFilter shown={shown} setShown={setShown} />
          {quests && <QuestLayerSwitches quests={quests} />}
        </>
      ),
    },
    { id: 'shortcuts', title: 'Shortcuts & help', content: <MapShortcuts dm={isDm} quests={quests !== undefined} /> },
  ]
}
