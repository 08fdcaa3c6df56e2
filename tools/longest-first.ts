import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** The files that take longest. Begun last, one of them would run on alone; a name that is missing here costs only that. */
const longest = [
  // They wait more than they compute: others run beside them.
  'server/attacks.test.ts',
  'src/rooms/client/lost-answers.test.ts',
  'src/model/engine/random-run.test.ts',
  'src/model/view/secrets.test.ts',
  'server/accounts/copies/copies.test.ts',
  'src/rooms/client/years-of-play.test.ts',
  'server/rooms/six-seats.test.ts',
  'src/model/view/told-prices.test.ts',
  'src/app/plain-words.test.tsx',
  'src/model/view/unseen.test.ts',
  'journeys/screens.journey.ts',
  'journeys/help.journey.ts',
  'journeys/other-browsers.journey.ts',
  'journeys/next-person.journey.ts',
  'journeys/weekend.journey.ts',
  'journeys/broken-lines.journey.ts',
  'journeys/unsaved.journey.ts',
  'journeys/fight-offline.journey.ts',
  'journeys/music.journey.ts',
  'journeys/ship.journey.ts',
  'journeys/map-together.journey.ts',
  'journeys/hasty-thumb.journey.ts',
  'journeys/home.journey.ts',
  'journeys/barter.journey.ts',
  'journeys/chat.journey.ts',
  'journeys/map-combat.journey.ts',
  'journeys/loot.journey.ts',
  'journeys/rooms.journey.ts',
  'journeys/purchase.journey.ts',
  'journeys/market.journey.ts',
  'journeys/maps.journey.ts',
]

/** Without times of earlier runs, the largest files come first, which says little of how long they take. */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const place = ({ moduleId }: TestSpecification) => {
      const index = longest.findIndex((name) => moduleId.endsWith(`/${name}`))
      return index === -1 ? longest.length : index
    }
    return (await super.sort(files)).toSorted((one, other) => place(one) - place(other))
  }
}
