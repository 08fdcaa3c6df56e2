/*
 * Fills the workspace when there is no map to show, with the usual frame and title bar around a
 * message. The DM gets buttons to import an image or open the settings drawer; others are told
 * that nothing is shared yet. Two flags run the screen, one for the drawer and one for the hidden
 * interface. Escape and the title bar both close the drawer through `closePanel`.
 */
import { Map as MapIcon } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { mapFileTypes } from '#maps/editor/map-file-types.ts'
import { Button } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { RoomLine } from '../tools/tool-feedback.tsx'
import { MapTitleBar } from './map-title-bar.tsx'
import { MapWorkspaceFrame } from './map-workspace-frame.tsx'
import { OpenedByKey, SidePanel } from './side-panel.tsx'
import { useTitleBar } from './use-title-bar.ts'

interface EmptyMapsWorkspaceProps {
  dm: boolean
  /** A record waits for a map to stand on. */
  isPlacing: boolean
  /** The DM chose the first map's picture. */
  onFile: (file: File) => void
  /**
   * Mounted only while the drawer is open, so state kept inside it is lost on closing.
   */
  settings: ReactNode
  /** The party's journey. */
  travel?: ReactNode
}

/**
 * Serves as `results`, where there is nothing to find, and as `selectResult`; outside the
 * component it stays the same function at each render.
 */
const none = () => []

/** The maps of a campaign that has none for whoever looks. */
export function EmptyMapsWorkspace({ dm, isPlacing, onFile, settings, travel }: EmptyMapsWorkspaceProps) {
  const bar = useTitleBar(undefined)
  const [settingsOpen, setSettingsOpen] = useState(false)
  const [hidden, setHidden] = useState(false)
  // Answers whether the drawer was open, so that the caller knows if this step did anything.
  // `settingsOpen` still has the value of this render, although the state was just set to false.
  const closePanel = () => {
    setSettingsOpen(false)
    return settingsOpen
  }
  // An effect event sees the state of the latest render, though the listener that calls it is
  // attached only once.
  const press = useEffectEvent(({ key, target, defaultPrevented }: KeyboardEvent) => {
    const isElsewhere = target instanceof Element && target.closest('[role="dialog"], [role="alertdialog"]')
    // An Escape that was already handled, or was pressed inside a dialog, must not close something
    // behind it as well.
    if (key !== 'Escape' || defaultPrevented || isElsewhere) return
    // One press takes one step: menus, else the drawer, else the hidden interface comes back. The
    // chain stops at the first that reports it closed something.
    if (!bar.closeMenus() && !closePanel()) setHidden(false)
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event)
    document.addEventListener('keydown', listen)
    return () => document.removeEventListener('keydown', listen)
  }, [])
  return (
    <MapWorkspaceFrame
      title="Maps"
      interfaceHidden={hidden}
      head={
        <MapTitleBar
          bar={bar}
          map={undefined}
          maps={[]}
          results={none}
          selectResult={none}
          settingsOpen={settingsOpen}
          toggleSettings={() => setSettingsOpen(!settingsOpen)}
          hidden={hidden}
          setHidden={setHidden}
          closePanel={closePanel}
        />
      }
    >
      <div className="map-none">
        <EmptyState
          icon={<MapIcon className="ico" />}
          title="No map available"
          body={
            dm
              ? isPlacing
                ? 'Import a map before placing records on it.'
                : 'Import your first map to begin exploring.'
              : 'The Dungeon Master has not shared an accessible map yet.'
          }
          action={
            dm && (
              <>
                <FileButton
                  label="Artwork of the first map"
                  variant="primary"
                  accept={mapFileTypes}
                  disabled={false}
                  onChoose={onFile}
                >
                  Choose a map image
                </FileButton>
                <Button variant="ghost" onClick={() => setSettingsOpen(true)}>
                  Open map library
                </Button>
              </>
            )
          }
        />
        <RoomLine />
        {travel}
      </div>
      {settingsOpen && (
        <OpenedByKey value>
          <SidePanel title="Settings" closeLabel="Close settings" onClose={closePanel} className="map-drawer">
            {settings}
          </SidePanel>
        </OpenedByKey>
      )}
    </MapWorkspaceFrame>
  )
}
