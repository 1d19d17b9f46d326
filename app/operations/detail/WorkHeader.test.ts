import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { WorkDetails } from '@api/operations/works/records.ts'
import type { SetupState } from '@api/operations/works/settings.ts'
import { Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { createApp } from 'vue'
import { createOperationsConfig } from '../qvFinishSetup.ts'
import WorkHeader from './WorkHeader.vue'

test('the status of a room includes a step that is queued offline', () => {
  ajax.setUID(5)
  pendingChanges.add({ path: 'status', body: { status: 'done' }, title: 'Clean', about: 'work 1', isStep: true })
  const settings = { basicSettings: {}, wording: {}, colorSettings: {}, creditsWording: '' }
  const config = createOperationsConfig({ routines: [], labels: [], settings } as unknown as SetupState)
  const work = {
    ID: 1,
    date: '31.12.2026',
    routineType: 'housekeeping',
    workStatus: 'open',
    isUninspected: true,
    conditions: ['checkout'],
    workUnit: { name: '101', roomStatus: '' },
    works: {},
    reservations: {},
    statusChanges: [],
  } as unknown as WorkDetails
  const container = document.createElement('div')
  const app = createApp(WorkHeader, { work, config, isOwn: true, tellsCredits: false })
  app.use(Quasar).mount(container)
  expect(container.querySelector('.mark')?.textContent).toBe('Clean')
  app.unmount()
})
