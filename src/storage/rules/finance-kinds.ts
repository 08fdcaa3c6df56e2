const financeKind = /^(?:finance-|downtime-|(?:shop-schedule|property-plan|property-details|bank-repay|session)$)/

const joiningKinds = new Set([
  'party-split',
  'party-group-edit',
  'party-group-assign',
  'party-merge',
  'party-group-request',
  'party-group-request-withdraw',
  'party-group-request-review',
  'party-location',
  'party-map-position',
  'tabletop-session',
  'map-tokens-place',
  'zone-request-resolve',
])

/** Commands of the campaign's clock and its finances. Their rolls are always made here, never entered by hand. */
export function isFinanceKind(kind: string): boolean {
  return financeKind.test(kind)
}

/** What may be done together in one step: a turn of the clock with the moves that belong to it. */
export function isFinanceBatchKind(kind: string): boolean {
  return isFinanceKind(kind) || joiningKinds.has(kind)
}
