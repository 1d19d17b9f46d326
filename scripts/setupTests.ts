import { vi } from 'vitest'

const { waitFor } = vi
// The default timeout of one second isn't enough on a busy machine.
vi.waitFor = (callback, options = { timeout: 20_000 }) => waitFor(callback, options)
