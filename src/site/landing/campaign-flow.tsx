/*
 * Renders the three stages of a campaign as an ordered list with a picture above each stage. The
 * wording, picture and crop of each stage sit together in one array, and the component turns every
 * entry into a list item, so content changes happen in the data and layout changes in the markup.
 * It holds no state and requests nothing.
 */
import { AppLink } from '#shell/links/app-link.tsx'
import study from '#shell/scenery/drawings/mage-tower-study.svg?no-inline'
import street from '#shell/scenery/drawings/market-street.svg?no-inline'
import tavern from '#shell/scenery/drawings/tavern.svg?no-inline'
import { SmallCaps } from '../site-marks.tsx'

/**
 * The `viewBox` picks the stretch of the drawing to show: '560 0 600 200' covers x from 560 to
 * 1160 and y from 0 to 200. Titles double as React keys, so they must differ. Numerals are typed
 * by hand and don't follow the order, so moving an entry means changing them too.
 */
const steps = [
  {
    numeral: 'I',
    title: 'Prepare',
    text: 'Your account hosts the campaign. Set up characters, party funds and locations, shops and maps, NPCs, and encounters with their loot tables.',
    scene: study,
    viewBox: '600 0 600 200',
  },
  {
    numeral: 'II',
    title: 'Play',
    text: 'Players enter a Live or Turn-based room, guests without an account. Run initiative, show the map on a TV, roll and chat, award the loot, go shopping. Throw your own dice where the DM permits it, or let the room roll and keep the record.',
    scene: tavern,
    viewBox: '560 0 600 200',
  },
  {
    numeral: 'III',
    title: 'Between sessions',
    text: 'End the session and access closes; the campaign stays with its DM. Or leave the room online. Loan interest, revenue and expenses are reviewed before anything is settled. Property plans and shop schedules follow the days in your game, with the DM’s approval, and the Journal keeps the story.',
    scene: street,
    viewBox: '600 0 600 200',
  },
]

/**
 * The `use` element takes the element with the id `scene` out of each SVG, so a drawing without
 * that id would show nothing. The fragment is appended to the imported address, which `?no-inline`
 * keeps a file address instead of a data URI. Numerals are hidden from screen readers because the
 * ordered list already gives the position.
 */
export function CampaignFlow() {
  return (
    <section className="landing-part" aria-labelledby="flow">
      <div className="landing-head">
        <SmallCaps ornament>How a campaign flows</SmallCaps>
        <h2 id="flow">
          Prepare. Play. <em>Pick up next time.</em>
        </h2>
      </div>
      <ol className="landing-flow">
        {steps.map(({ numeral, title, text, scene, viewBox }) => (
          <li key={title}>
            <svg viewBox={viewBox} preserveAspectRatio="xMidYMax slice" aria-hidden>
              <use href={`${scene}#scene`} />
            </svg>
            <span className="landing-numeral" aria-hidden>
              {numeral}
            </span>
            <h3 className="heading">{title}</h3>
            <p>{text}</p>
          </li>
        ))}
      </ol>
      <p className="landing-fine">
        The DM can work offline on an owned device campaign; shared sessions need a connection.{' '}
        <AppLink href="/help">Read the Help guide</AppLink>.
      </p>
    </section>
  )
}
