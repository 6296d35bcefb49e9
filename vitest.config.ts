import { defineConfig } from 'vitest/config'

// Two kinds of test: `unit` runs code by itself in Node, `program` drives the built program in real windows.
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}', 'server/src/**/*.test.ts'],
          setupFiles: ['tests/afterEditors.ts'],
          testTimeout: 60_000,
          sequence: { groupOrder: 0 },
        },
      },
      {
        test: {
          name: 'program',
          include: ['tests/**/*.test.ts'],
          // What never comes is found out by the tests' own waiting; a slow computer only takes longer.
          testTimeout: 300_000,
          hookTimeout: 300_000,
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
