/*
 * Shows links to the sheet, the inventory and the chat until the player dismisses them. The join
 * memory decides at mounting whether they show; from then on local state does, and dismissing
 * changes both.
 */
import { X } from 'lucide-react'
import { useId, useState } from 'react'
import { dismissJoinTips, shouldShowJoinTips } from '#rooms/join-memory.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'

/** Shows a player who has just joined where things are. */
export function JoinTips({ sheetHref }: { sheetHref: string }) {
  // React calls the function on the first render only, so a later change of the join memory
  // doesn't show or hide tips that are already mounted.
  const [isShown, setShown] = useState(shouldShowJoinTips)
  const titleId = useId()
  if (!isShown) return null
  // The state doesn't look at the memory again, so noting the dismissal there would not hide the
  // section without the second call.
  const dismiss = () => {
    dismissJoinTips()
    setShown(false)
  }
  // The constant type keeps each icon a literal name instead of any string. Labels serve as list
  // keys and must differ.
  const tips = [
    { icon: 'scroll', label: 'Sheet', href: sheetHref, text: 'Your hit points, attacks, spells and dice.' },
    {
      icon: 'Inventory',
      label: 'Inventory & coins',
      href: '/party',
      text: 'What you carry and your share of the purse.',
    },
    { icon: 'message', label: 'Chat', href: '/share?chat=1', text: 'Talk with your party and your DM.' },
  ] as const
  return (
    <section aria-labelledby={titleId} className="home-tips">
      <div className="flex items-center justify-between">
        <h2 id={titleId} className="subheading">
          Getting started
        </h2>
        <IconButton label="Dismiss getting started tips" className="-mr-3" onClick={dismiss}>
          <X aria-hidden />
        </IconButton>
      </div>
      <ol>
        {tips.map(({ icon, label, href, text }) => (
          <li key={label}>
            <AppLink href={href} className="list-line">
              <FantasyIcon ui={icon} size={40} />
              <span>
                <span className="block font-semibold">{label}</span> <span className="small hint">{text}</span>
              </span>
              <span className="arrow">→</span>
            </AppLink>
          </li>
        ))}
      </ol>
    </section>
  )
}
