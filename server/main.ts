import { beginFirstWorker } from './workers/first-worker.ts'

beginFirstWorker()
// Whatever this file imported would be read before its first line is run.
await import('./start-server.ts')
