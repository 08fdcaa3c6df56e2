/*
 * Holds the tour's texts on passing time: downtime, journeys, the clock within a session,
 * recurring costs and the requests that wait for the DM. It is data without logic, in the shape
 * that AreaPanel draws, and the order of the entries is the order on the page.
 */
import type { FeatureArea } from '../feature-area.ts'

/**
 * Most entries here carry the dm mark: four of six major ones and four of five minor ones. Those
 * without it are hourly training, party journeys and "Player downtime". The two unmarked major
 * entries also have no help topic, so their cards end after the details without a link. A single
 * shot means that the gallery shows it without thumbnails.
 */
export const downtime: FeatureArea = {
  id: 'downtime',
  chip: 'Downtime',
  title: 'Sessions & downtime',
  lead: 'Days pass when the DM says so, and everybody knows what they cost.',
  shots: ['downtime'],
  major: [
    {
      title: 'Downtime preview',
      summary: 'See what some days bring and cost before they pass.',
      details: [
        'Revenue, expenses, loans and work at properties are on one sheet.',
        'Nothing moves until you approve it.',
      ],
      help: 'downtime',
      dm: true,
    },
    {
      title: 'Hourly downtime and training',
      summary: 'Spend the hours of approved days on training.',
      details: [
        'Practise with one of the world’s people, or pay a teacher.',
        'The DM approves each request.',
        'Counters add up the approved hours.',
      ],
    },
    {
      title: 'Party journeys',
      summary: 'Let the party travel while days pass.',
      details: [
        'The DM reviews the days and the costs before departure.',
        'Groups of a divided party can travel at the same time.',
      ],
    },
    {
      title: 'Session Time',
      summary: 'Move the clock on during a session, by hours or with a rest.',
      details: ['See first what falls due in these hours.', 'Short and long rests restore what the sheets say.'],
      help: 'session-clock',
      dm: true,
    },
    {
      title: 'Recurring finances',
      summary: 'Wages, rents and dues settle as days pass.',
      details: ['Set an amount and how often it is due.', 'What can’t be paid is kept as arrears.'],
      help: 'loans',
      dm: true,
    },
    {
      title: 'Review Inbox',
      summary: 'Decide on all requests of your players in one place.',
      details: [
        'Payments, loans, hires, journeys and more wait here.',
        'Approve small payments together.',
        'Add a reason when you decline.',
      ],
      help: 'review-inbox',
      dm: true,
    },
  ],
  minor: [
    { title: 'Named play sessions', text: 'Name each session and find its records again.', dm: true },
    { title: 'Away activities', text: 'Send a character off for some hours or days.', dm: true },
    {
      title: 'Financial Settings',
      text: 'Price modifiers and what new shops begin with.',
      help: 'dm-feature-screens',
      dm: true,
    },
    { title: 'Review Reports', text: 'Read what ended sessions did to the party’s money.', dm: true },
    { title: 'Player downtime', text: 'Players spend their own approved hours.' },
  ],
}
