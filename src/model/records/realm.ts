/** How the whole world's prices stand. A stored realm may lack fields: the price rules read it through `normalizeRealm`. */
export interface RealmConditions {
  inflation: number
  scarcity: number
  gpDollars: number
  season: number
  shortage: number
  war: number
  plague: number
  roads: number
}
