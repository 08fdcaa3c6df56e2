/*
 * Shows the receipt of a split that has already been saved and leads on to the map or to the
 * groups panel. It displays only what the receipt holds, so later changes to the table don't alter
 * it.
 */
import { AppLink } from '#shell/links/app-link.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { focusFirst } from '#ui/focus-around.ts'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { GroupChip } from './group-marks.tsx'
import type { SplitReceipt } from './plan-split.ts'

/** What was saved, and the way to the groups. */
export function SplitDone({ receipt, onClose }: { receipt: SplitReceipt; onClose: () => void }) {
  const seeGroups = () => {
    // The dialog has to close first, because the focus is to move to the page behind it. The delay
    // gives that time to happen.
    onClose()
    // The panel is there once the dialog has given the page back.
    setTimeout(() => {
      // This id is set on the section in PartyGroupsPanel and must stay the same in both. If the
      // panel isn't on the page, the result is null and nothing scrolls.
      const groups = document.getElementById('party-groups')
      focusFirst([groups])
      groups?.scrollIntoView({ block: 'start' })
    }, 50)
  }
  return (
    <>
      <p className="small hint">
        {receipt.at} · saved once ({receipt.id.slice(0, 8)}) · nothing charged, no time passed
      </p>
      <ul>
        {receipt.lines.map(({ name, where, who, ...mark }) => (
          <li key={mark.letter} className="list-line group-row">
            <span className="name">
              <GroupChip {...mark} text={name} />
            </span>
            <span>
              {where}
              <span className="small hint block">{who}</span>
            </span>
          </li>
        ))}
      </ul>
      <p className="small hint mt-3">Journal: the split is kept in campaign history. Merging adds its own entry.</p>
      <DialogFoot>
        <AppLink href="/maps" className={buttonClass('ghost')}>
          Open map
        </AppLink>
        <Button onClick={seeGroups}>See groups</Button>
      </DialogFoot>
    </>
  )
}
