import type { CampaignTable } from '#model/records/campaign-table.ts'

let mendedEstates: ((table: CampaignTable) => CampaignTable) | undefined

class EstateRulesMissing extends Error {}

/** Properties and ships as today's rules want them; to be called inside `withEstateRules`. */
export function mendEstates(table: CampaignTable): CampaignTable {
  const { propertyOperations, fleet } = table.journal
  if (!propertyOperations && !fleet) return table
  if (!mendedEstates) throw new EstateRulesMissing()
  return mendedEstates(table)
}

/**
 * Reads a campaign in a transaction, and once more where it turns out to have properties or ships: their rules load only
 * for those, and a transaction ends while something loads.
 */
export async function withEstateRules<T>(transact: () => Promise<T>): Promise<T> {
  try {
    return await transact()
  } catch (error) {
    if (!(error instanceof EstateRulesMissing)) throw error
    ;({ mendedEstates } = await import('#model/checks/mended-estates.ts'))
    return transact()
  }
}
