import { partySheetId } from '#ledger/sheets/sheet-requests.ts'

/** Where links find a record on its screen: the id of its element. */
/** “new” is the button for another character. */
export const purseAnchorId = (id: string) => `purse-${encodeURIComponent(id)}`
export const holdingAnchorId = (id: string) => `holding-${encodeURIComponent(id)}`
export const propertyAnchorId = (id: string) => `property-${encodeURIComponent(id)}`
/** A ship's voyages, and the request for its next one. */
export const voyagesAnchorId = (id: string) => `voyages-${encodeURIComponent(id)}`
export const loanAnchorId = (id: string) => `loan-${encodeURIComponent(id)}`
export const scheduleAnchorId = (id: string) => `schedule-${encodeURIComponent(id)}`
export const loanRequestAnchorId = (id: string) => `loan-request-${encodeURIComponent(id)}`

export const sheetHref = (sheetId: string) => `/characters?id=${encodeURIComponent(sheetId)}`
/** Where a character of the open campaign has its sheet. */
export const characterSheetHref = (purseId: string) => sheetHref(partySheetId(purseId))
