/** Tables of the server’s database. */
export interface MonitorTables {}
