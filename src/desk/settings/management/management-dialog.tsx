import { ChevronDown, CircleQuestionMark, LogIn } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import type { ManagementDialogProps } from '#shell/frame/shell-slots.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { usePlayerPreview } from '#shell/preview/use-player-preview.ts'
import { useSessionLabel } from '#shell/session/session-chip.tsx'
import { openSessionSheet } from '#shell/session/sheet-state.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { TestModeSettings } from '../test-mode-settings.tsx'
import { dmGroups, type ManagementGroup, playerGroups } from './management-groups.tsx'
import './management.css'

/** Goes on with something else, in place of the dialog. */
const closeAnd = (onClose: () => void, next: () => void) => () => {
  onClose()
  next()
}

/** The panels of the settings page in groups, with the ways to everything else that can be arranged. */
export function ManagementDialog({ onClose, onRoleChange }: ManagementDialogProps) {
  const isDm = useSeat().role === 'dm'
  const isPreviewing = usePlayerPreview() !== null
  const campaign = useCampaignName()
  const [open, setOpen] = useState('')
  return (
    <ThemedDialog open onOpenChange={onClose} title="Settings & Management">
      <div className="management">
        <header className="management-head">
          <QuickHelp isDm={isDm} onClose={onClose} />
          <div className="min-w-0">
            <p className="font-semibold">
              {campaign} · {isDm ? 'Dungeon Master' : 'Player'}
            </p>
            <p className="small hint">
              {isDm ? 'Campaign controls & personal preferences' : 'Your character & personal preferences'}
            </p>
          </div>
        </header>
        {(isDm ? dmGroups : playerGroups).map((group) => (
          <Group
            key={group.name}
            group={group}
            isOpen={open === group.name}
            onFold={() => setOpen(open === group.name ? '' : group.name)}
            onClose={onClose}
          />
        ))}
        {!isPreviewing && <TestModeSettings inMenu />}
        <DialogFoot>
          <Button
            variant="ghost"
            className="-ml-4 mr-auto"
            disabled={isPreviewing}
            onClick={closeAnd(onClose, onRoleChange)}
          >
            <LogIn className="ico" aria-hidden />
            Change device role
          </Button>
          <AppLink href="/account" className={buttonClass('ghost', '-mr-4')} onClick={onClose}>
            My account
          </AppLink>
        </DialogFoot>
      </div>
    </ThemedDialog>
  )
}

function QuickHelp({ isDm, onClose }: { isDm: boolean; onClose: () => void }) {
  const sessionLabel = useSessionLabel()
  return (
    <div className="management-quick">
      <AppLink href={`/help?guide=${isDm ? 'dm' : 'player'}`} className={buttonClass('secondary')} onClick={onClose}>
        <CircleQuestionMark className="ico" aria-hidden />
        Help
      </AppLink>
      {isDm && sessionLabel && (
        <Button variant="secondary" onClick={closeAnd(onClose, openSessionSheet)}>
          {sessionLabel}
        </Button>
      )}
    </div>
  )
}

interface GroupProps {
  group: ManagementGroup
  isOpen: boolean
  onFold: () => void
  onClose: () => void
}

function Group({ group: { name, icon, Content, ways }, isOpen, onFold, onClose }: GroupProps) {
  const section = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    // The group that closed may have stood above it: both its name and as much of it as there is room for stay in sight.
    if (!isOpen) return
    section.current?.scrollIntoView({ block: 'nearest' })
    section.current?.firstElementChild?.scrollIntoView({ block: 'nearest' })
  }, [isOpen])
  return (
    <section ref={section} className="management-group">
      <button type="button" className="management-name" aria-expanded={isOpen} onClick={onFold}>
        <NavigationEmblem icon={icon} size={28} />
        <span>{name}</span>
        <ChevronDown className="ico disclosure-chevron" aria-hidden />
      </button>
      {isOpen && (
        <div className="management-content">
          {Content && <Content onClose={onClose} />}
          {ways.length > 0 && (
            <ul>
              {ways.map(([text, to]) => (
                <li key={text}>
                  <Way text={text} to={to} onClose={onClose} />
                </li>
              ))}
            </ul>
          )}
        </div>
      )}
    </section>
  )
}

interface WayProps {
  text: string
  to: string | (() => void)
  onClose: () => void
}

function Way({ text, to, onClose }: WayProps) {
  const name = (
    <>
      {text} <span className="hint">›</span>
    </>
  )
  if (typeof to === 'string')
    return (
      <AppLink href={to} className="management-way" onClick={onClose}>
        {name}
      </AppLink>
    )
  return (
    <button type="button" className="management-way" onClick={closeAnd(onClose, to)}>
      {name}
    </button>
  )
}
