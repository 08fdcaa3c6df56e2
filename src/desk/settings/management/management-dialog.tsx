/*
 * Shows the settings dialog as a stack of foldable groups, with help on top and the change of role
 * and the account below. The seat's role picks the list of groups, and the state here holds which
 * one of them is open. Whatever leads away from the dialog gets onClose, directly, as onLeave or
 * through closeAnd, so that the dialog goes when somebody follows it.
 */
import { CircleQuestionMark, LogIn } from 'lucide-react'
import { useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import type { ManagementDialogProps } from '#shell/frame/shell-slots.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { usePlayerPreview } from '#shell/preview/use-player-preview.ts'
import { useSessionLabel } from '#shell/session/session-chip.tsx'
import { openSessionSheet } from '#shell/session/sheet-state.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { TestModeSettings } from '../test-mode-settings.tsx'
import { Group, Ways } from './management-group.tsx'
import { dmGroups, type GroupId, playerGroups } from './management-groups.tsx'
import './management.css'

/** Goes on with something else, in place of the dialog. */
const closeAnd = (onClose: () => void, next: () => void) => () => {
  // Both run in the same press, onClose first: the role change or the session sheet is asked for
  // only after the dialog was told to close.
  onClose()
  next()
}

/** The panels of the settings page in groups, with the ways to everything else that can be arranged. */
export function ManagementDialog({ onClose, onRoleChange }: ManagementDialogProps) {
  const isDm = useSeat().role === 'dm'
  // During a preview the test mode settings are left out and the role button is disabled.
  const isPreviewing = usePlayerPreview() !== null
  const campaign = useCampaignName()
  // One id is enough because at most one group is open. With "campaign" open, a press on "players"
  // stores "players" and so folds the other; a second press on "players" stores undefined, and all
  // are folded, as at the start.
  const [open, setOpen] = useState<GroupId>()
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
        {(isDm ? dmGroups : playerGroups).map((group) => {
          // Content needs its capital letter, or JSX would take it for an HTML tag. A group
          // without one shows only its ways.
          const { id, Content, ways } = group
          return (
            <Group
              key={id}
              heading="h3"
              group={group}
              isOpen={open === id}
              onFold={() => setOpen(open === id ? undefined : id)}
            >
              {Content && <Content onLeave={onClose} />}
              <Ways ways={ways} onLeave={onClose} />
            </Group>
          )
        })}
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

/**
 * The help link opens the guide for the role. The session button is for the DM alone, and only
 * while useSessionLabel gives a text to put on it.
 */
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
