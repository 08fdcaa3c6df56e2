/*
 * Lays out the multiplayer page with its four tabs and decides which of them stay mounted. The tab
 * from useHubTab drives it all: the room and the chat are only hidden when another tab is open, so
 * their state lasts, while rolls and notifications are mounted afresh on each visit. ChatPanel can
 * send the user to the room tab through the same setter. Rolls depend on the published room state
 * and are shown only to somebody who has joined.
 */
import { useRoomState } from '#ledger/use-room-state.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { useChatUnread } from '#shell/chat/use-chat-unread.ts'
import { RollLog } from '#shell/dice/roll-log.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { AlertsPanel } from './alerts-panel.tsx'
import { ChatPanel } from './chat/chat-panel.tsx'
import { RoomControls } from './room-controls.tsx'
import { Support } from './support/support.tsx'
import { useHubTab } from './use-hub-tab.ts'
import { useRoomArrival } from './use-room-arrival.ts'
import './share.css'

/** Where the party comes together: the shared room, the way into it, and what is said there. */
export function SharePage() {
  const [tab, setTab] = useHubTab()
  // Shown on the chat tab. Only a count above zero adds a spoken name such as “Chat · 3”; at zero
  // the spread adds nothing and the label serves.
  const { count } = useChatUnread()
  // Holds Support back while a room is still “coming”, so it doesn't stand below a room that has
  // yet to appear.
  const arrival = useRoomArrival()
  // The wrapper of the room carries no tabPanel attributes of its own, unlike the other three:
  // RoomControls sets them on its section, and a second set would repeat them.
  return (
    <AppShell>
      <FeatureHeader
        className="hub-head"
        eyebrow="Your party, together"
        title="Campaign"
        subtitle="Multiplayer · your party, messages and rolls"
      >
        <Tabs
          label="Multiplayer sections"
          prefix="hub"
          tabs={[
            { id: 'room', label: 'Room' },
            { id: 'chat', label: 'Chat', count, ...(count > 0 && { name: `Chat · ${count}` }) },
            { id: 'rolls', label: 'Rolls' },
            { id: 'notifications', label: 'Alerts' },
          ]}
          current={tab}
          onChange={setTab}
        />
      </FeatureHeader>
      <div className="content hub" hidden={tab !== 'room'}>
        <RoomControls />
        {arrival !== 'coming' && <Support />}
      </div>
      {/* It stays while another tab is open, and with it where the user was. */}
      <div className="content hub-chat" hidden={tab !== 'chat'} {...tabPanel('hub', 'chat')}>
        <ChatPanel onOpenRoom={() => setTab('room')} />
      </div>
      {tab === 'rolls' && (
        <div className="content" {...tabPanel('hub', 'rolls')}>
          <SharedRolls />
        </div>
      )}
      {tab === 'notifications' && (
        <div className="content max-w-3xl" {...tabPanel('hub', 'notifications')}>
          <FoldSection title="Notifications" hint="Turn reminders, messages, and room changes." defaultOpen>
            <AlertsPanel />
          </FoldSection>
        </div>
      )}
    </AppShell>
  )
}

/** What everybody in the room has rolled, while they go on rolling. */
function SharedRolls() {
  const { joined, code } = useRoomState()
  // The room's code picks the log. Without a room there is none to show, so the page points to the
  // private history instead.
  if (joined)
    return (
      <div className="max-w-3xl">
        <RollLog code={code} />
      </div>
    )
  return (
    <EmptyState
      title="Join an online campaign to see shared rolls."
      action={<ArrowLink href="/characters#dice">Your private dice and roll history</ArrowLink>}
    />
  )
}
