/*
 * Checks the round trip between a stored label and its form: labelValues fills the form, and
 * saveRequest turns it back into a request, taking what the form lacks from the label. The tests
 * share one place, one label and a mock of quorls.getGroup that stays active throughout, so they
 * pass changed copies instead of editing these objects.
 */
import { quorls } from '@/core/org/quorls.ts'
import type { HousekeepingLabel } from '@api/operations/works/labels.ts'
import type { Routine, SettingGroup } from '@api/operations/works/settings.ts'
import { expect, test, vi } from 'vitest'
import { lacksRoomTypes, labelValues, saveRequest, type LabelPlace } from './labelValues.ts'
import { labelRoles } from './roles.ts'
import { roomTypesOf } from './roomTypes.ts'

const routines = [1, 2].map((ID): Routine => ({
  ID,
  type: ID === 1 ? 'housekeeping' : 'inspection',
  name: `R${ID}`,
  enabled: '1',
  group: 'a',
  followUpID: 0,
}))
const group = (ID: number, superSettingGroupID: number, routineID: number, settingCondition: 'stay' | 'commonArea') =>
  ({
    ID,
    superSettingGroupID,
    routineID,
    type: 'roomType',
    name: `T${superSettingGroupID}`,
    workSettings: [{ settingCondition }],
  }) as SettingGroup
/**
 * Grouped by the second argument, these become two room types: 5, a guest room type with groups 11
 * and 12, and 6, a common area with group 13.
 */
const groups = [group(11, 5, 1, 'stay'), group(12, 5, 2, 'stay'), group(13, 6, 1, 'commonArea')]
const place: LabelPlace = {
  quorlID: 1,
  flavour: 'housekeeping',
  routines,
  roomTypes: roomTypesOf(groups, routines, 'housekeeping'),
}
const label: HousekeepingLabel = {
  ID: 3,
  version: 2,
  name: 'Fruit',
  color: '#112233',
  activationStatus: 'activated',
  priority: null,
  defaultCredits: 1,
  activeRoutines: { 1: { stay: { credits: 0, checklistID: 9 }, checkin: { credits: null } } },
  activeSettingGroups: ['5'],
  options: { allowActivationForWorkUnit: '1', allowedGroupsToActivate: [7, '8'], allowAllActivation: '1' },
}
// Only group 7 is found. Group 8 yields null and so counts as not public.
vi.spyOn(quorls, 'getGroup').mockImplementation(ID =>
  Number(ID) === 7 ? ({ ID: 7, name: 'Floor', isPublic: 1 } as never) : null,
)

test('without reservations, new labels apply to departures, and roles that need guest data are not offered', () => {
  expect(labelValues({}, place).cases).toEqual(['1 checkout', '1 commonArea'])
  expect(labelRoles(1)).toEqual(['linenChange', 'rush'])
  // Both the default cases and the offered roles depend on this flag, so one mock switches the
  // two.
  const quorlsSpy = vi.spyOn(quorls, 'get').mockReturnValue({ 1: { knowsGuests: 1 } } as never)
  expect(labelValues({}, place).cases).toContain('1 stay')
  expect(labelRoles(1)).toContain('interval')
  // Later tests must see the real quorls.get again.
  quorlsSpy.mockRestore()
})

test('saving a label keeps the settings that were not edited', () => {
  const values = labelValues(label, place)
  expect(values.activators).toMatchObject([{ name: 'Floor' }])
  // Room type 5 is saved as its setting groups, one per workflow: 11 and 12. The missing checklist
  // of "checkin" becomes '0', while credits of 0 stay distinct from null.
  expect(saveRequest({ ...values, color: '#ffffff' }, label, place, undefined)).toMatchObject({
    ID: 3,
    version: 2,
    color: '#ffffff',
    // Keeps group 8, which the picker can't show, and `allowAllActivation`, which has no field in the form.
    options: { allowedGroupsToActivate: [7, '8'], allowAllActivation: '1' },
    activeSettingGroups: [11, 12],
    activeRoutines: { 1: { stay: { credits: 0, checklistID: 9 }, checkin: { credits: null, checklistID: '0' } } },
  })
})

test('common areas have a single case, and labels whose room types are all gone are recognised', () => {
  const values = labelValues({}, place)
  const rooms = { kind: 'commonAreas' as const, types: [6] }
  const request = saveRequest({ ...values, rooms }, {}, place, undefined)
  // The default cases are "1 checkout" and "1 commonArea", but this kind of room only admits the
  // second. Workflow 2 has no case left and is omitted.
  expect(request.activeRoutines).toEqual({
    1: { commonArea: { settingCondition: 'commonArea', credits: null, checklistID: '0' } },
  })
  expect(request.activeSettingGroups).toEqual([13])
  expect(lacksRoomTypes({ ...label, activeSettingGroups: [99] }, place)).toBe(true)
  expect(lacksRoomTypes(label, place)).toBe(false)
})
