import { expect, test } from 'vitest'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { ann, ben, openTaskHotel } from '../tasks/fixture.ts'

const rows = `
  UPDATE quorls SET products = '["tasks2"]', options = '{"resetPassword": {"value": "enabled"}}' WHERE ID = 1;
  INSERT INTO tipps (ID, isUpdate, title, content, createTime) VALUES (1, 0, 'Pull down', 'to load again', 1);
  INSERT INTO metaTypes (ID, quorlID, type, name) VALUES (1, 1, 'tag', 'Area');
  INSERT INTO entryMeta (kind, entryID, dayID, metaTypeID, value) VALUES ('task', 1, 0, 1, 'Pool');
  INSERT INTO dataTypes (ID, quorlID, module, name) VALUES (1, 1, 'repair', 'Lamps');
  INSERT INTO customFields (ID, quorlID, module, name, fieldType) VALUES (1, 1, 'repair', 'Watt', 'number');
  INSERT INTO dataTypeFields (dataTypeID, pos, customFieldID) VALUES (1, 1, 1)`

test('calls the routes that no other test calls, so that they are tried with invalid values, too', async () => {
  const { app, enter, get, post, create, call } = await openTaskHotel()
  const { ticket } = await call(ann, 'tasks/attachement/getTicket', {})
  const baseMedia = [{ type: 'text', format: 'txt', baseData: 'eA==', hash: 1 }]
  const { files } = await call(ann, 'tasks/attachement/uploadBase64', { ticket, baseMedia })
  const { taskID, dayID, attachementPoolID } = await create('Lamp', {
    editOptions: { type: 'REPAIR' },
    basicData: { ticket },
  })
  const timeOptions = {
    start: `@${unixNow()}`,
    repeatType: 'daily',
    repeatEndDate: `@${unixNow() + 3 * secondsPerDay}`,
  } as const
  const series = await create('Count the cash', { timeOptions })
  for (const row of rows.split(';\n')) app.db.run(row)
  const lamp = { taskID, dayID }
  const file = { attachementID: files[0].ID, name: 'Invoice.txt' }
  const fields = { dataTypeID: 1, customFieldsValues: [{ customFieldID: 1, numberValue: 40 }] }

  const changes: [path: string, body: object][] = [
    ['admin/getSecuritySettingsForUser', { userID: ben }],
    ['attachements/rename', file],
    ['attachements/sort', { attachementPoolID, sort: 'natural' }],
    ['checklist/attachement/rename', file],
    [
      'tasks2/edit',
      {
        ...fields,
        editOptions: lamp,
        stateOptions: {},
        timeOptions: {},
        basicData: { head: 'Lamp', text: '', quorlID: 1 },
        recipients: { user: [ben] },
      },
    ],
    ['customField/dataTypeInfo/1', {}],
    ['customField/listCustomFieldValues', { quorlID: 1, poolID: 1 }],
    ['meta/getListObjects.json', { f: ['1:Pool'] }],
    ['pdf/getDefaultPDFSettings', { quorlID: 1 }],
    ['pushService/getEmailSettings', {}],
    ['pushService/getPushSettings', {}],
    ['pushService/updatePushSettings', { type: 'timer', value: '{"start": 8, "end": 17, "weekdays": {"1": true}}' }],
    ['tasks2/alwaysAllowedToRead', { quorlID: 1, type: 'TASK' }],
    ['tasks2/getRepeats', { taskID: series.taskID }],
    ['tasks2/includeInAnalytics', { ...lamp, includeInAnalytics: true }],
    ['tasks2/remindAll', lamp],
    ['tasks2/deleteRepeats', { taskID: series.taskID, dayIDs: [series.dayID] }],
    ['tipps/getList', { type: 'tipps', onlyUnignored: true, onlyStillValid: true }],
    ['tipps/getByID', { tippID: 1 }],
    ['tipps/noticed', { itemID: 1 }],
    ['user/changeEmail', { userID: ann, email: 'ann@new.example' }],
    ['user/changePassword', { userID: ann, oldPWD: 'right password', newPWD: 'another password' }],
    ['user/checkPwd.json', { pwd: 'another password' }],
    ['user/resetPassword', { userID: ben, newPWD: 'first password', reason: 'Forgotten', quorlID: 1 }],
    ['user/saveUserOption', { key: 'iframeEmbedAllowedUrl', value: 'https://maps.example', valueType: 'array' }],
    [
      'user/setOtherEmailSettings',
      { subscribeNewsletter: true, sendNoHTML: false, sendDailySummary: true, dailySummaryTime: 0 },
    ],
    ['user/setSingleEmailSetting', { key: 'task', active: false }],
    ['watchList/showOptions', { type: 'favList', showOptions: true }],
  ]
  const headers = enter(ann)
  for (const [path, body] of changes) {
    const answer = await post(`/${path}`, body, headers)
    expect([path, answer.json()]).toEqual([path, expect.objectContaining({ success: true })])
  }

  const pages = `admin/getSecuritySettings dashboard/getDashboardMobile gettext/getAvailableLanguages
    guestRequestTypes/get handbook/categories meta/getMetaTypes.json placeholder.php quorl/remote_style repairTypes/get
    tasks2/categories templateCategories/get templates/drafts.json tmToolTypes/get?key=found user/2.json`
  for (const path of pages.split(/\s+/)) {
    expect([path, (await get(`/${path}`, headers)).statusCode]).toEqual([path, 200])
  }
})
