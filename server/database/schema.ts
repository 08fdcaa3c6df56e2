/** The tables of the server's database; each feature adds its own. */
// oxlint-disable-next-line typescript/no-empty-object-type -- the first table comes with accounts
export interface Schema {}
