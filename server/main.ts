import { beginFirstWorkers } from './workers/first-workers.ts'

beginFirstWorkers()
// Whatever this file imported would be read before its first line is run.
await import('./start-server.ts')
