/*
 * Sets what a Dungeon Master gets beside what a player gets, then explains how a player joins. The
 * two seats share one markup pattern with Ticks for their promises, and JoinSteps follows them
 * inside the same container. Everything is fixed text, without state or requests.
 */
import { Dices, Link, User } from 'lucide-react'
import { AppLink } from '#shell/links/app-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { SmallCaps } from '../site-marks.tsx'
import { Ticks } from './ticks.tsx'

/**
 * The heading's id names the section, so it must match `aria-labelledby`. In the address of the
 * player guide the query has to stand before the hash, or `guide=player` would become part of the
 * fragment.
 */
export function TwoSeats() {
  return (
    <section className="landing-part" aria-labelledby="roles">
      <div className="landing-head">
        <h2 id="roles">One app, two seats at the table</h2>
      </div>
      <div className="landing-seats">
        <div className="landing-seat">
          <SmallCaps>For Dungeon Masters</SmallCaps>
          <h3 className="heading">Shops, combat and approvals</h3>
          <Ticks
            lines={[
              'Review Inbox for payments, loans, imports and training',
              'Shops, exchanges, black markets and blacksmith commissions',
              'Encounter builder, initiative tracker and player display',
              'Permissions per character field, room and scene',
            ]}
          />
          <AppLink href="/account" className={buttonClass('secondary')}>
            Start a campaign
          </AppLink>
        </div>
        <div className="landing-seat">
          <SmallCaps>For players</SmallCaps>
          <h3 className="heading">Your character, your coin</h3>
          <Ticks
            lines={[
              'Join from an invitation link, no account needed',
              'Character sheet with dice and roll history',
              'Bank, finances, properties and your own journal',
              'Barter and chat with the party',
            ]}
          />
          <AppLink href="/help?guide=player#first-campaign" className={buttonClass('secondary')}>
            More in the player guide
          </AppLink>
        </div>
        <JoinSteps />
      </div>
    </section>
  )
}

/**
 * `Icon` holds a component and is capitalised because JSX would read a lowercase name as an HTML
 * tag. The titles serve as React keys and must differ.
 */
const joinStepRows = [
  { Icon: Link, title: 'Get the link', text: 'Your DM sends an invitation link or code.' },
  {
    Icon: User,
    title: 'Pick your character',
    text: 'Open it, type your name and choose the character your DM set up.',
  },
  { Icon: Dices, title: 'Play', text: 'Your sheet, coins and party chat are ready. No account needed.' },
]

/** The invitation lies across both seats: one sends it, the other opens it. */
function JoinSteps() {
  // The small heading carries the id that names the ordered list, so the two have to change
  // together. Step numbers come from the index, 0 giving 1, so reordering the rows renumbers them.
  // Icon and number are hidden from screen readers, for whom the list already counts.
  return (
    <div className="landing-join" data-tone="paper">
      <SmallCaps as="h3" id="join-steps">
        How joining works
      </SmallCaps>
      <ol aria-labelledby="join-steps">
        {joinStepRows.map(({ Icon, title, text }, index) => (
          <li key={title}>
            <span className="landing-step" aria-hidden>
              <Icon className="ico" />
              <b>{index + 1}</b>
            </span>
            <p>
              <strong>{title}</strong> {text}
            </p>
          </li>
        ))}
      </ol>
    </div>
  )
}
