/** The keys of a map, in their order. A tool that joins adds itself here. */
const mapShortcuts: readonly { keys: string; action: string; dm?: boolean; quests?: boolean }[] = [
  { keys: 'V / S', action: 'Pan, Select / move' },
  { keys: 'Tab, Enter', action: 'Go to a token, and select it (⇧Enter adds it)' },
  { keys: 'Ctrl/⌘+A', action: 'Select all tokens', dm: true },
  { keys: '← ↑ ↓ →', action: 'Move the selected tokens by a square; with nothing selected, move the map' },
  { keys: 'P', action: 'Ping (its options hold the color)' },
  { keys: 'M / T', action: 'Measure, Area template' },
  { keys: 'D', action: 'Draw & notes' },
  { keys: 'J', action: 'Plan journey' },
  { keys: 'L', action: 'Layers' },
  { keys: 'Q', action: 'Quests', quests: true },
  { keys: 'E', action: 'Here' },
  { keys: 'I', action: 'Initiative', dm: true },
  { keys: '⇧P ⇧M ⇧E ⇧R ⇧L', action: 'Party position, Marker, Entrance, Place record, Location link', dm: true },
  { keys: '⇧F ⇧W ⇧I', action: 'Fog brush, Walls & doors, Lights', dm: true },
  { keys: '⇧T ⇧G', action: 'Combat token, Grid & scale', dm: true },
  { keys: 'Ctrl/⌘+Z, Ctrl/⌘+⇧Z', action: 'Undo or redo fog while a fog tool is armed', dm: true },
  {
    keys: '⇧A ⇧O',
    action: 'Place party (arrows and Enter, R turns it, Alt+wheel spreads it), Objects & inspector',
    dm: true,
  },
  { keys: 'Backspace', action: 'Back to the parent map (Alt+↑ from the controls)' },
  { keys: '/', action: 'Search maps, places and people' },
  { keys: 'H', action: 'Hide or show the interface' },
  { keys: '+ / − / Home', action: 'Zoom in, zoom out, fit the map' },
  { keys: 'Del', action: 'Remove the selected tokens', dm: true },
  { keys: 'Esc', action: 'Close a panel, then return to Select / move' },
  { keys: 'Shift+F10 / Menu key', action: 'Map actions here (also right-click)' },
]

/**
 * Lists the keys as text only; it binds none, so a changed shortcut has to be changed in the list
 * as well as where it is handled. A row must pass both tests, and the two flags don't affect each
 * other: a row marked dm needs dm, one marked quests needs quests, and an unmarked row is shown to
 * everybody. Of the 24 rows, 8 are for the DM and 1 for quests, so a player without quests sees 15
 * and a DM with quests all 24. The keys text also serves as React's key, so no two rows may share
 * it.
 */
export function MapShortcuts({ dm, quests }: { dm: boolean; quests: boolean }) {
  return (
    <>
      <p className="small">
        Drag to pan. Pinch or use the scroll wheel to zoom. Markers update through the shared campaign.
      </p>
      <dl className="map-shortcuts for-keys">
        {mapShortcuts
          .filter((row) => (dm || !row.dm) && (quests || !row.quests))
          .map(({ keys, action }) => (
            <div key={keys}>
              <dt>
                <kbd>{keys}</kbd>
              </dt>
              <dd>{action}</dd>
            </div>
          ))}
      </dl>
    </>
  )
}
