/*
 * Draws a leaf for each tab the user's role may have, with only the chosen one visible. The chosen
 * panel is opened first; when it has rendered, Shown reports back, the page is told, and after
 * atRest resolves the remaining leaves open in the background. OnceNeeded keeps an opened leaf
 * mounted from then on, so typed text survives a change of tab and the end of a session.
 */
import { atRest } from '#platform/at-rest.ts'
import { type ComponentType, type ReactNode, Suspense, useCallback, useEffect, useState } from 'react'
import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { DraftAccountContext } from '#shell/drafts/use-draft.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { tabPanel } from '#ui/menus/tabs.tsx'
import { AccountRecovery } from './account-recovery.tsx'
import { type AccountTab, accountTabsForRole, tabsWithPictures } from './account-tabs.ts'
import { PagePart } from './page-part.tsx'
import type { Account } from './use-account.ts'

export interface PanelProps {
  library: AccountLibrary
  account: Account
}

interface PanelsProps extends PanelProps {
  /** None while the session is over: nothing shows, and what was typed stays. */
  tab: AccountTab | undefined
  /** The chosen tab has all that it shows. */
  onShown: () => void
  /** A new recovery key, to be shown once. */
  onKey: (key: string) => void
}

/**
 * The lazy panels have to be made here, outside any component. Made during a render, they would be
 * new component types each time, and React would throw away their state.
 */
const CampaignsPanel = lazyPart(async () => (await import('./campaigns/campaigns-panel.tsx')).CampaignsPanel)
const CharactersPanel = lazyPart(async () => (await import('./characters/characters-panel.tsx')).CharactersPanel)
const MemberProfileEditor = lazyPart(
  async () => (await import('./profile/member-profile-editor.tsx')).MemberProfileEditor,
)
const CommunityProfileEditor = lazyPart(
  async () => (await import('#community/community-profile-editor.tsx')).CommunityProfileEditor,
)
const CloudBackupsSection = lazyPart(
  async () => (await import('./copies/cloud-backups-section.tsx')).CloudBackupsSection,
)
const ArchivedReportsPanel = lazyPart(
  async () => (await import('./reports/archived-reports-panel.tsx')).ArchivedReportsPanel,
)
const BugReportsPanel = lazyPart(async () => (await import('./bug-reports/bug-reports-panel.tsx')).BugReportsPanel)
const FieldMonitor = lazyPart(async () => (await import('#monitor/field-monitor.tsx')).FieldMonitor)
const OwnerWidgetPanel = lazyPart(async () => (await import('#monitor/widget-panel.tsx')).OwnerWidgetPanel)
const ServerMonitorCard = lazyPart(async () => (await import('#monitor/server-monitor-card.tsx')).ServerMonitorCard)
const OwnerControls = lazyPart(async () => (await import('#staff/owner-controls.tsx')).OwnerControls)
const MemberManagement = lazyPart(async () => (await import('#staff/member-management.tsx')).MemberManagement)
const CommunityReportsPanel = lazyPart(
  async () => (await import('#staff/community-reports-panel.tsx')).CommunityReportsPanel,
)

/**
 * The Record type makes a tab without a panel a type error. Every panel is handed all the props
 * and takes what it needs.
 */
const panels: Record<AccountTab, ComponentType<PanelsProps>> = {
  campaigns: CampaignsPanel,
  characters: CharactersPanel,
  // Saving the member profile reloads the account, because the community editor beside it works
  // with the profile revision from the same library.
  profile: ({ library, account, onKey }) => (
    <>
      <PagePart>
        <MemberProfileEditor profile={library.profile} onSaved={account.reload} />
      </PagePart>
      <PagePart>
        <CommunityProfileEditor profileRevision={library.profile.revision} />
      </PagePart>
      <PagePart>
        <AccountRecovery library={library} account={account} onKey={onKey} />
      </PagePart>
    </>
  ),
  backups: ({ library, account }) => (
    <>
      <PagePart>
        <CloudBackupsSection library={library} account={account} />
      </PagePart>
      <PagePart>
        <ArchivedReportsPanel />
      </PagePart>
    </>
  ),
  support: ({ library: { user } }) => (
    <section id="account-support">
      <BugReportsPanel userId={user.id} role={user.role} />
    </section>
  ),
  'field-monitor': ({ library: { user } }) => (
    <>
      <PagePart>
        <FieldMonitor />
      </PagePart>
      <PagePart>
        <OwnerWidgetPanel name={user.name} email={user.email} />
      </PagePart>
    </>
  ),
  // The role decides the parts: an owner gets all four, an admin gets three, without the owner
  // controls, and anyone else who has this tab gets member management and community reports.
  administration: ({ library: { user } }) => (
    <div id="account-administration">
      {(user.role === 'owner' || user.role === 'admin') && (
        <PagePart>
          <ServerMonitorCard />
        </PagePart>
      )}
      {user.role === 'owner' && (
        <PagePart>
          <OwnerControls />
        </PagePart>
      )}
      <div id="account-member-management">
        <PagePart>
          <MemberManagement userId={user.id} role={user.role} />
        </PagePart>
        <PagePart>
          <CommunityReportsPanel />
        </PagePart>
      </div>
    </div>
  ),
}

/** The parts of the page, all there at once. The one that is looked at loads first, and the others when it is there. */
export function AccountPanels(props: PanelsProps) {
  const { library, account, tab, onShown } = props
  // Turns true once and never back while mounted. For another user the page's key mounts this
  // anew, so it starts false again.
  const [isCalm, setCalm] = useState(false)
  // Must keep its identity between renders, since Shown runs its effect again whenever the
  // function changes. An unstable onShown from the page would have the same result. On a change of
  // tab it moves to the newly chosen leaf and is called again.
  const show = useCallback(() => {
    onShown()
    void atRest().then(() => setCalm(true))
  }, [onShown])
  const leaves = accountTabsForRole(library.user.role).map((id) => {
    // The capital letter matters: JSX would take a lower-case name for an HTML element.
    const Panel = panels[id]
    // Tabs listed in tabsWithPictures wait for account.hasPictures, even when chosen; until then
    // such a leaf shows the opening text. With campaigns chosen and allowed to open, it alone is
    // needed at first; the others follow once isCalm is true and no action is running.
    const mayOpen = account.hasPictures || !tabsWithPictures.has(id)
    return (
      <div key={id} className="account-leaf" hidden={id !== tab} {...tabPanel('account', id)}>
        {/* Nothing is asked for hidden tabs during an action: it may be the one that signs out. */}
        <OnceNeeded
          isNeeded={mayOpen && tab !== undefined && (id === tab || (isCalm && !account.busy))}
          onShown={id === tab ? show : undefined}
        >
          <PagePart>
            <Panel {...props} />
          </PagePart>
        </OnceNeeded>
      </div>
    )
  })
  // What is written here is no campaign's.
  return <DraftAccountContext value={library.user.id}>{leaves}</DraftAccountContext>
}

/**
 * Used both before a chosen leaf may open and while its code loads, so passing from one to the
 * other changes nothing on screen.
 */
const opening = <p role="status">Opening…</p>

interface OnceNeededProps {
  /**
   * May fall back to false later, as when the session ends or an action starts. Only the first
   * true counts.
   */
  isNeeded: boolean
  /**
   * Given only to the chosen leaf, so it also tells whether anybody is looking: without it, a leaf
   * that isn't open yet draws nothing.
   */
  onShown: (() => void) | undefined
  children: ReactNode
}

/** What was shown once goes on for as long as the page. */
function OnceNeeded({ isNeeded, onShown, children }: OnceNeededProps) {
  const [wasNeeded, setNeeded] = useState(isNeeded)
  // Setting state during render makes React run this again at once, before anything is painted.
  // The check on wasNeeded keeps that from repeating without end.
  if (isNeeded && !wasNeeded) setNeeded(true)
  if (!wasNeeded) return onShown ? opening : null
  // Shown stands inside the same boundary as the panel, so on first opening its effect waits until
  // nothing suspends here any more. A leaf that was loaded in the background reports as soon as it
  // is chosen, because Shown is mounted only then.
  return (
    <Suspense fallback={opening}>
      {children}
      {onShown && <Shown onShown={onShown} />}
    </Suspense>
  )
}

function Shown({ onShown }: { onShown: () => void }) {
  // The function is itself the effect, so it must return nothing: React would take a returned
  // function for a cleanup.
  useEffect(onShown, [onShown])
  return null
}
