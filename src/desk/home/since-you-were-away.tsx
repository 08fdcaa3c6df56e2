import { useId, useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { useChatUnread, useUnreadReport } from '#shell/chat/use-chat-unread.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { isPreviewing } from '#storage/state/preview.ts'
import { useOnceInSight } from '#ui/use-once-in-sight.ts'
import {
  type AwayScope,
  buildAwayMark,
  firstAwayMark,
  readAwayMark,
  sinceAwayItems,
  writeAwayMark,
} from './away-news.ts'

/** What months bring an estate is read in the finances. */
const mostLines = 8

interface SinceYouWereAwayProps {
  table: CampaignTable
  /** The player's own characters, and the funds that they may spend. */
  mine: readonly string[]
  scope: AwayScope
}

/**
 * What was decided while the player was away. It is told for as long as they stay, and not at the next visit: that is
 * remembered as soon as it is in sight, since a window may close without a word. Only whoever follows one of the news comes
 * back for the others.
 */
export function SinceYouWereAway({ table, mine, scope }: SinceYouWereAwayProps) {
  // What comes later is told by the header: here it would push away what is read already.
  const { count: unread } = useChatUnread()
  const [count] = useState(unread)
  const { report, isInChat } = useUnreadReport()
  const titleId = useId()
  const [mark] = useState(() => readAwayMark(scope, mine) ?? firstAwayMark(table, mine))
  // The DM who tries to be a player takes no news away from the real one.
  const [isPreview] = useState(isPreviewing)
  useOnceInSight(table, () => {
    if (!isPreview) writeAwayMark(scope, buildAwayMark(table, mine, readAwayMark(scope, mine)))
  })

  const items = sinceAwayItems(table, mine, mark, { count, ...(!isInChat && { report }) })
  return (
    // What joins the list while they are here is heard.
    <div className="home-heard" aria-live="polite">
      {items.length > 0 && (
        <section aria-labelledby={titleId} className="home-news sheet" data-tone="paper">
          <h2 id={titleId} className="subheading">
            Since you were away
          </h2>
          <ul className="lines">
            {items.map(({ id, text, href, lines = [], followed = () => mark }) => (
              <li key={id}>
                <AppLink href={href} onClick={() => !isPreview && writeAwayMark(scope, followed())}>
                  <span>{text}</span> <span className="arrow">→</span>
                </AppLink>
                {lines.length > 0 && (
                  <ul className="home-brought small">
                    {lines.slice(0, mostLines).map((line, index) => (
                      // oxlint-disable-next-line react/no-array-index-key -- the same thing can happen twice
                      <li key={index}>{line}</li>
                    ))}
                    {lines.length > mostLines && <li className="hint">and {lines.length - mostLines} more</li>}
                  </ul>
                )}
              </li>
            ))}
          </ul>
        </section>
      )}
    </div>
  )
}
