import { characters } from './areas/characters.ts'
import { downtime } from './areas/downtime.ts'
import { encounters } from './areas/encounters.ts'
import { library } from './areas/library.ts'
import { maps } from './areas/maps.ts'
import { markets } from './areas/markets.ts'
import { money } from './areas/money.ts'
import { platforms } from './areas/platforms.ts'
import { together } from './areas/together.ts'
import { world } from './areas/world.ts'
import type { FeatureArea } from './feature-area.ts'

/** In the order of their tabs. */
export const featureTourAreas: readonly [FeatureArea, ...FeatureArea[]] = [
  money,
  characters,
  markets,
  world,
  maps,
  encounters,
  downtime,
  together,
  library,
  platforms,
]
