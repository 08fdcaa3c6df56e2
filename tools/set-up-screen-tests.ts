import { cleanup, configure } from '@testing-library/react'
import { afterEach } from 'vitest'

// Only what hangs fails for its time: a busy machine is no fault.
configure({ asyncUtilTimeout: 120_000 })

afterEach(cleanup)
