import { expect, test } from 'vitest'
import { ann, ben, openTaskHotel } from '../tasks/fixture.ts'

test('the texts of an entry are limited, so that reading it stays fast for all users', async () => {
  const { app, call, create, edit, act } = await openTaskHotel()
  const { taskID, dayID, eventID } = await create('Lamp')
  const tooLong = { success: false, error: 'The text is too long.' }

  app.db.run("UPDATE taskVersions SET text = printf('%.*c', 60000, 'x')")
  const { events } = await call(ben, 'tasks2.json', {})
  expect(events[0].text).toHaveLength(50_000)

  const comment = { taskID, dayID, contentType: 'text/plain', text: 'Done' }
  expect(await call(ben, 'tasks2/comments/create', comment)).toMatchObject({ success: true })
  app.db.run("UPDATE comments SET text = printf('%.*c', 2000000, 'x')")
  expect(await call(ben, 'tasks2/comments/create', comment)).toEqual(tooLong)
  expect(await call(ann, 'tasks2/comments/create', comment)).toMatchObject({ success: true })

  const step = { eventID, createrID: ben, action: 'do', state: 'done', createTime: 1 }
  app.db.insert('taskHistory', { ...step, result: 'x'.repeat(200_000) })
  expect(await act(ben, { taskID, dayID }, 'do', { result: 'Done' })).toEqual(tooLong)

  const { ticket } = await call(ann, 'tasks/attachement/getTicket', {})
  const link = { ticket, role: 'TASK/followUp', item: { taskID, dayID } }
  expect(await call(ann, 'tasks/attachement/addRef', link)).toMatchObject({ success: true })
  app.db.run("UPDATE attachments SET item = json_object('x', printf('%.*c', 1000000, 'x'))")
  expect(await call(ann, 'tasks/attachement/addRef', link)).toMatchObject({ success: false })

  const notificationConfig = { ['x'.repeat(200_000)]: true }
  expect(await edit(ann, 'Lamp', { basicData: { notificationConfig } })).toEqual(tooLong)
})
