import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { Tabs } from '#ui/menus/tabs.tsx'
import { RoomControls } from './room-controls.tsx'
import { Support } from './support.tsx'
import './share.css'

/** Where the party comes together: the shared room, and the way into it. */
export function SharePage() {
  return (
    <AppShell>
      <FeatureHeader
        className="hub-head"
        eyebrow="Your party, together"
        title="Campaign"
        subtitle="Multiplayer · your party"
      >
        <Tabs
          label="Multiplayer sections"
          prefix="hub"
          tabs={[{ id: 'room', label: 'Room' }]}
          current="room"
          onChange={() => {}}
        />
      </FeatureHeader>
      <div className="content hub">
        <RoomControls />
        <Support />
      </div>
    </AppShell>
  )
}
