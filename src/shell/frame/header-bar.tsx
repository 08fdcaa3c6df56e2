import { ChevronDown } from 'lucide-react'
import { useLocation } from '@tanstack/react-router'
import { useEffect, useRef, useState } from 'react'
import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import { ImportLineSlot, LibrarySearchSlot } from '../library/library-slots.tsx'
import { RoleChip } from '../role/role-chip.tsx'
import { useSplitView } from '../panes/split-view.ts'
import { WorkspaceWindows } from '../panes/workspace-windows.tsx'
import { useShellSlots } from './shell-slots.ts'
import { useHeaderAway } from './use-header-away.ts'

/** Phones have no room for two screens. A tablet that is turned while the connection is gone does without them, too. */
const SplitLayoutControls = lazyPart(
  async () => (await import('../panes/split-layout-controls.tsx')).SplitLayoutControls,
  Nothing,
)

/** Most further screens have menus and dialogs. What these need comes after the first screen, which would wait for it. */
const menuDelay = 3000

/** Which campaign this is and who sits here, with the tools that every screen has. */
export function HeaderBar() {
  const { headerStates, headerTools } = useShellSlots()
  const bar = useRef<HTMLElement>(null)
  const { open: isSplit, available: maySplit } = useSplitView()
  const isMap = useLocation({ select: ({ pathname }) => pathname === '/maps' })
  useHeaderAway(bar, !isSplit && !isMap)
  useEffect(() => {
    const timer = setTimeout(() => {
      import('#ui/menus/action-menu.tsx').catch(() => {})
      import('#ui/dialogs/themed-prompt-host.tsx').catch(() => {})
      import('../palette/command-palette.tsx').catch(() => {})
    }, menuDelay)
    return () => clearTimeout(timer)
  }, [])
  return (
    <header ref={bar} className="bar">
      <CampaignButton />
      <RoleChip />
      {headerStates.map((State, index) => (
        <State key={index} />
      ))}
      <div className="end">
        {maySplit && <SplitLayoutControls />}
        <WorkspaceWindows />
        {headerTools.map((Tool, index) => (
          <Tool key={index} />
        ))}
      </div>
      <LibrarySearchSlot />
      <ImportLineSlot />
    </header>
  )
}

/** Names the open campaign, and leads to the others. */
export function CampaignButton() {
  const name = useCampaignName()
  const { code } = useRoomState()
  const isUnnamed = code !== '' && name === sharedCampaignLabel(code)
  const { CampaignSwitcher } = useShellSlots()
  const [isOpen, setOpen] = useState(false)
  if (!CampaignSwitcher) return <p className="campaign">{name}</p>
  return (
    <>
      <button
        type="button"
        className="campaign campaign-switcher"
        aria-label={`Select campaign: ${name}`}
        onClick={() => setOpen(true)}
      >
        <span>{isUnnamed ? <UnnamedCampaign code={code} /> : name}</span>
        <ChevronDown className="ico" aria-hidden />
      </button>
      {isOpen && <CampaignSwitcher onClose={() => setOpen(false)} />}
    </>
  )
}

/** A phone has no room for the code, which tells it from others only where they are listed. */
function UnnamedCampaign({ code }: { code: string }) {
  const label = sharedCampaignLabel('')
  return (
    <>
      {label}
      <span className="campaign-code">{sharedCampaignLabel(code).slice(label.length)}</span>
    </>
  )
}
