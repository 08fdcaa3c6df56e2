/** A character's wish for a loan, which the DM decides once. */
export interface LoanRecord {
  id: string
  at: number
  purseId: string
  purseName: string
  copper: number
  note: string
  status: 'pending' | 'approved' | 'denied'
}
