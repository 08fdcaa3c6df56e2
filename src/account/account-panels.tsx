import { type ComponentType, lazy, type ReactNode, Suspense, useCallback, useEffect, useState } from 'react'
import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { tabPanel } from '#ui/menus/tabs.tsx'
import { AccountRecovery } from './account-recovery.tsx'
import { type AccountTab, accountTabsForRole } from './account-tabs.ts'
import { BugReportsPanel } from './bug-reports/bug-reports-panel.tsx'
import type { Account } from './use-account.ts'

export interface PanelProps {
  library: AccountLibrary
  account: Account
}

interface PanelsProps extends PanelProps {
  tab: AccountTab
  /** The chosen tab has all that it shows. */
  onShown: () => void
  /** A new recovery key, to be shown once. */
  onKey: (key: string) => void
}

const CampaignsPanel = lazy(async () => ({ default: (await import('./campaigns/campaigns-panel.tsx')).CampaignsPanel }))
const CharactersPanel = lazy(async () => ({
  default: (await import('./characters/characters-panel.tsx')).CharactersPanel,
}))
const MemberProfileEditor = lazy(async () => ({
  default: (await import('./profile/member-profile-editor.tsx')).MemberProfileEditor,
}))
const CommunityProfileEditor = lazy(async () => ({
  default: (await import('#community/community-profile-editor.tsx')).CommunityProfileEditor,
}))
const CloudBackupsSection = lazy(async () => ({
  default: (await import('./copies/cloud-backups-section.tsx')).CloudBackupsSection,
}))
const ArchivedReportsPanel = lazy(async () => ({
  default: (await import('./reports/archived-reports-panel.tsx')).ArchivedReportsPanel,
}))
const FieldMonitor = lazy(async () => ({ default: (await import('#monitor/field-monitor.tsx')).FieldMonitor }))
const OwnerWidgetPanel = lazy(async () => ({ default: (await import('#monitor/widget-panel.tsx')).OwnerWidgetPanel }))
const ServerMonitorCard = lazy(async () => ({
  default: (await import('#monitor/server-monitor-card.tsx')).ServerMonitorCard,
}))
const OwnerControls = lazy(async () => ({ default: (await import('#staff/owner-controls.tsx')).OwnerControls }))
const MemberManagement = lazy(async () => ({
  default: (await import('#staff/member-management.tsx')).MemberManagement,
}))
const CommunityReportsPanel = lazy(async () => ({
  default: (await import('#staff/community-reports-panel.tsx')).CommunityReportsPanel,
}))

const panels: Record<AccountTab, ComponentType<PanelsProps>> = {
  campaigns: CampaignsPanel,
  characters: CharactersPanel,
  profile: ({ library, account, onKey }) => (
    <>
      <MemberProfileEditor profile={library.profile} onSaved={account.reload} />
      <CommunityProfileEditor profileRevision={library.profile.revision} />
      <AccountRecovery library={library} account={account} onKey={onKey} />
    </>
  ),
  backups: ({ library, account }) => (
    <>
      <CloudBackupsSection library={library} account={account} />
      <ArchivedReportsPanel />
    </>
  ),
  support: ({ library: { user } }) => (
    <section id="account-support">
      <BugReportsPanel key={user.id} userId={user.id} role={user.role} />
    </section>
  ),
  'field-monitor': ({ library: { user } }) => (
    <>
      <FieldMonitor key={`monitor ${user.id}`} />
      <OwnerWidgetPanel key={`widget ${user.id}`} name={user.name} email={user.email} />
    </>
  ),
  administration: ({ library: { user } }) => (
    <div id="account-administration">
      {(user.role === 'owner' || user.role === 'admin') && <ServerMonitorCard />}
      {user.role === 'owner' && <OwnerControls />}
      <div id="account-member-management">
        <MemberManagement userId={user.id} role={user.role} />
        <CommunityReportsPanel />
      </div>
    </div>
  ),
}

/** The parts of the page, all there at once. The one that is looked at loads first, and the others when it is there. */
export function AccountPanels(props: PanelsProps) {
  const { library, tab, onShown } = props
  const [isCalm, setCalm] = useState(false)
  const show = useCallback(() => {
    onShown()
    whenIdle(() => setCalm(true))
  }, [onShown])
  return accountTabsForRole(library.user.role).map((id) => {
    const Panel = panels[id]
    return (
      <div key={id} className="account-leaf" hidden={id !== tab} {...tabPanel('account', id)}>
        <OnceNeeded isNeeded={id === tab || isCalm} onShown={id === tab ? show : undefined}>
          <Panel {...props} />
        </OnceNeeded>
      </div>
    )
  })
}

interface OnceNeededProps {
  isNeeded: boolean
  onShown: (() => void) | undefined
  children: ReactNode
}

/** What was shown once goes on for as long as the page. */
function OnceNeeded({ isNeeded, onShown, children }: OnceNeededProps) {
  const [wasNeeded, setNeeded] = useState(isNeeded)
  if (isNeeded && !wasNeeded) setNeeded(true)
  if (!wasNeeded) return null
  return (
    <Suspense fallback={<p role="status">Opening…</p>}>
      {children}
      {onShown && <Shown onShown={onShown} />}
    </Suspense>
  )
}

function Shown({ onShown }: { onShown: () => void }) {
  useEffect(onShown, [onShown])
  return null
}

function whenIdle(run: () => void): void {
  // Not every browser tells when it is.
  if ('requestIdleCallback' in window) window.requestIdleCallback(run, { timeout: 2000 })
  else setTimeout(run, 300)
}
