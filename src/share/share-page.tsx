import { useSearch } from '@tanstack/react-router'
import { useState } from 'react'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { RoomControls } from './room-controls.tsx'
import { SharedRolls } from './shared-rolls.tsx'
import { Support } from './support.tsx'
import './share.css'

const tabs = [
  { id: 'room', label: 'Room' },
  { id: 'rolls', label: 'Rolls' },
] as const

/** Where the party comes together: the shared room, the way into it, and what is rolled there. */
export function SharePage() {
  const { join, tab: addressed }: Record<string, string | undefined> = useSearch({ strict: false })
  const [tab, setTab] = useState<(typeof tabs)[number]['id']>(addressed === 'rolls' && !join ? 'rolls' : 'room')
  return (
    <AppShell>
      <FeatureHeader
        className="hub-head"
        eyebrow="Your party, together"
        title="Campaign"
        subtitle="Multiplayer · your party and rolls"
      >
        <Tabs label="Multiplayer sections" prefix="hub" tabs={tabs} current={tab} onChange={setTab} />
      </FeatureHeader>
      <div className="content hub" hidden={tab !== 'room'}>
        <RoomControls />
        <Support />
      </div>
      {tab === 'rolls' && (
        <div className="content" {...tabPanel('hub', 'rolls')}>
          <SharedRolls />
        </div>
      )}
    </AppShell>
  )
}
