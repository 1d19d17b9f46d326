import { ajax } from '@/core/requests/ajax.ts'
import { events } from '@/core/events.ts'
import { getDateText, getTimeText } from '@/core/time/dateTexts.ts'
import { onDay } from '@/core/time/dates.ts'
import { sameId, ucfirst } from '@/core/text.ts'
import { useReading } from '@/core/requests/useReading.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import type { HousekeepingLabel, LabelRole } from '@api/operations/works/labels.ts'
import { closedState, givenStatuses, type RoomStates } from '@api/roomStates.ts'
import type { Condition, Flavour } from '@api/operations/works/rooms.ts'
import { roomStatusPhrases, roomWordPhrase } from '@api/operations/works/roomTexts.ts'
import type { SetupState } from '@api/operations/works/settings.ts'
import { conditionPhrase, workStatusPhrase, type Phrase, type StatedWork } from '@api/operations/works/statusTexts.ts'
import { computed, effectScope, toValue, watch, type ComputedRef, type MaybeRefOrGetter, type ShallowRef } from 'vue'

interface SetupPlace {
  quorlID: Id
  day: Day
  flavour: Flavour
}

const shown = (phrase?: Phrase) => (phrase ? (phrase.isFixed ? phrase.text : lang.t(phrase.text, 'housekeeping')) : '')

const labelHints: Partial<Record<LabelRole, () => string>> = {
  refresh: () =>
    lang.t('Define time span and tasks for room check after room has not been used for some time', 'housekeeping'),
  linenChange: () => lang.t('Define time span and tasks for linen change', 'housekeeping'),
  earlyCheckin: () => lang.t('Prioritize rooms according to ETA', 'housekeeping'),
  lateCheckout: () => lang.t('Prioritize rooms according to ETD', 'housekeeping'),
  critical: () => lang.t('Prioritize rooms with short time between ETD and ETA', 'housekeeping'),
  rush: () => lang.t('Manually prioritize cleaning of a room', 'housekeeping'),
}

/** "14:00" for 840 minutes after midnight, as this person reads the time. */
export const etaToString = (minutes: number): string => getTimeText(onDay(0, minutes))

/** How a quorl works, with its own words for what is done there. */
export function houseOf(state: SetupState) {
  const { routines, labels, settings, defaultColors, dailySetupSteps } = state
  const { basicSettings, wording, colorSettings, creditsWording } = settings
  const active = (type: string) => routines.findLast(one => one.type === type && one.enabled === '1')
  const house = { wording, inspects: Boolean(active('inspection')) }

  return {
    routines,
    labels,
    dailySteps: dailySetupSteps,
    basicSettings,
    inspects: house.inspects,
    /** By state; the hotel's own hold over the usual ones. */
    colors: { ...defaultColors, ...colorSettings },
    /** Only those that the hotel has chosen. */
    ownColors: colorSettings,
    defaultHousekeepingRoutine: active('housekeeping'),
    defaultInspectionRoutine: active('inspection'),
    getRoutineByID: (ID: Id) => routines.find(one => sameId(one.ID, ID)),
    getLabelByID: (ID: Id): HousekeepingLabel | undefined => labels.find(one => sameId(one.ID, ID)),
    getActiveAvailableLabels: () => labels.filter(one => one.activationStatus === 'activated'),

    /** Where a room is closed, that is why nothing is done. */
    translateWorkStatusToText(work: StatedWork) {
      const closed = work.workStatus === 'inactive' && closedState(work.workUnit ?? {})
      return shown(closed ? roomWordPhrase(closed, house) : workStatusPhrase(work, house))
    },
    translateSettingConditionToText: (condition: Condition) => shown(conditionPhrase(condition, wording)),
    translateWorkUnitStatus: (word: string) => shown(roomWordPhrase(word, house)),
    translateWorkUnitStatusToText: (unit: Partial<RoomStates>) => lang.list(roomStatusPhrases(unit, house).map(shown)),
    getAvailableHousekeepingStati: () => givenStatuses(house.inspects),
    getCreditsWording(capital = false): string {
      const word = creditsWording || 'credits'
      const written = capital ? ucfirst(word) : word
      return /fix/i.test(written) ? written : lang.t(written, 'housekeeping')
    },
  }
}

export type House = ReturnType<typeof houseOf>

export const getTooltipForLabel = ({ role }: Pick<HousekeepingLabel, 'role'>) => (role && labelHints[role]?.()) ?? ''

interface Setup {
  house: ComputedRef<House | undefined>
  failed: Readonly<ShallowRef<unknown>>
  reload(): Promise<void>
  /** How many screens show something of it. */
  screens: number
  end(): void
}

/** Each quorl, day and flavour has one, which all screens share and none can switch under another. */
const known = new Map<string, Setup>()

function setupOf({ quorlID, day, flavour }: SetupPlace): Setup {
  const key = `${quorlID} ${day} ${flavour}`
  const held = known.get(key)
  if (held) return held
  // It outlives the screen that asked first.
  const scope = effectScope(true)
  const place = { quorlID, type: flavour }
  const body = { day: getDateText(onDay(day), '', true), ...place }
  // Without network, tomorrow finds what was read today.
  const ask = () => ajax('housekeeping/getSetupState.json').postc<SetupState>(body, place)
  const { data, failed, reload } = scope.run(() => useReading(ask))!
  const house = computed(() => data.value && houseOf(data.value))
  const setup = { house, failed, reload, screens: 0, end: () => scope.stop() }
  known.set(key, setup)
  return setup
}

// Somebody has changed labels or rules: what comes with a work would have no name here.
events.on('cacheUpdated', ({ data: { names } }) => {
  if (!names.includes('settingGroups')) return
  for (const [key, { screens, reload, end }] of known) {
    if (screens) void reload()
    else {
      known.delete(key)
      end()
    }
  }
})

/** How the quorl works of which a screen shows something, as soon as that is known. */
export function useHouse(place: MaybeRefOrGetter<SetupPlace | undefined>) {
  const setup = computed(() => {
    const shown = toValue(place)
    return shown && setupOf(shown)
  })
  watch(
    setup,
    (shown, _before, whenOver) => {
      if (!shown) return
      shown.screens++
      whenOver(() => shown.screens--)
    },
    // Nothing may be forgotten that is about to be shown.
    { immediate: true, flush: 'sync' },
  )
  return {
    house: computed(() => setup.value?.house.value),
    /** Why it could not be read. */
    failed: computed(() => setup.value?.failed.value),
    reload: async () => setup.value?.reload(),
  }
}
