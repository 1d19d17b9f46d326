import { ajax } from '@/core/requests/ajax.ts'
import { events } from '@/core/events.ts'
import { fixedDateText, getTimeText } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { sameId, ucfirst } from '@/core/text.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import type { HousekeepingLabel, LabelRole } from '@api/operations/works/labels.ts'
import { closedReason, settableStatuses, type RoomStates } from '@api/roomStates.ts'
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

function phraseText(phrase?: Phrase): string {
  if (!phrase) return ''
  // Some hotels prefer the English term.
  return phrase.isFixed ? phrase.text : lang.t(phrase.text, 'housekeeping')
}

const labelHints: Partial<Record<LabelRole, () => string>> = {
  refresh: () =>
    lang.t('Define time span and tasks for room check after room has not been used for some time', 'housekeeping'),
  linenChange: () => lang.t('Define time span and tasks for linen change', 'housekeeping'),
  earlyCheckin: () => lang.t('Prioritize rooms according to ETA', 'housekeeping'),
  lateCheckout: () => lang.t('Prioritize rooms according to ETD', 'housekeeping'),
  critical: () => lang.t('Prioritize rooms with short time between ETD and ETA', 'housekeeping'),
  rush: () => lang.t('Manually prioritize cleaning of a room', 'housekeeping'),
}

/** Formats minutes after midnight in the user's time format: 840 is "14:00". */
export const etaToString = (minutes: number): string => getTimeText(dayToDate(0, minutes))

/** Creates the configuration of a hotel's housekeeping or maintenance, with its own terms for statuses. */
export function createOperationsConfig(state: SetupState) {
  const { routines, labels, settings, defaultColors, dailySetupSteps } = state
  const { basicSettings, wording, colorSettings, creditsWording } = settings
  const findActiveRoutine = (type: string) =>
    routines.findLast(routine => routine.type === type && routine.enabled === '1')
  const cleaningRoutine = findActiveRoutine('housekeeping')
  const inspectionRoutine = findActiveRoutine('inspection')
  const inspects = Boolean(inspectionRoutine)
  /** What the texts depend on. */
  const terms = { wording, inspects }

  return {
    routines,
    labels,
    dailySteps: dailySetupSteps,
    basicSettings,
    /** Whether rooms are inspected after cleaning. */
    inspects,
    /** Colours by status. The hotel's own colours override the defaults. */
    colors: { ...defaultColors, ...colorSettings },
    /** Only colours that the hotel has changed. */
    ownColors: colorSettings,
    defaultHousekeepingRoutine: cleaningRoutine,
    defaultInspectionRoutine: inspectionRoutine,
    getRoutineByID: (ID: Id) => routines.find(routine => sameId(routine.ID, ID)),
    getLabelByID: (ID: Id): HousekeepingLabel | undefined => labels.find(label => sameId(label.ID, ID)),
    getActiveAvailableLabels: () => labels.filter(label => label.activationStatus === 'activated'),

    /**
     * Returns the status of a work as text. For inactive work in a closed room, this is the reason why the room is
     * closed.
     */
    translateWorkStatusToText(work: StatedWork) {
      const reasonForClosing = work.workStatus === 'inactive' && closedReason(work.workUnit ?? {})
      return phraseText(reasonForClosing ? roomWordPhrase(reasonForClosing, terms) : workStatusPhrase(work, terms))
    },
    translateSettingConditionToText: (condition: Condition) => phraseText(conditionPhrase(condition, wording)),
    translateWorkUnitStatus: (word: string) => phraseText(roomWordPhrase(word, terms)),
    translateWorkUnitStatusToText: (unit: Partial<RoomStates>) =>
      lang.list(roomStatusPhrases(unit, terms).map(phraseText)),
    getAvailableHousekeepingStati: () => settableStatuses(inspects),
    /** Returns the hotel's word for credits. With `capital`, for the beginning of a line. */
    getCreditsWording(capital = false): string {
      const word = creditsWording || 'credits'
      const term = capital ? ucfirst(word) : word
      return /fix/i.test(term) ? term : lang.t(term, 'housekeeping')
    },
  }
}

export type OperationsConfig = ReturnType<typeof createOperationsConfig>

export function getTooltipForLabel({ role }: Pick<HousekeepingLabel, 'role'>): string {
  if (!role) return ''
  return labelHints[role]?.() ?? ''
}

interface Setup {
  config: ComputedRef<OperationsConfig | undefined>
  failed: Readonly<ShallowRef<unknown>>
  reload(): Promise<void>
  /** Number of mounted components that use this configuration. */
  screens: number
  end(): void
}

/**
 * Configurations by hotel, day and flavour. Pages that show the same day share one, and a page that shows another day
 * doesn't affect them.
 */
const setups = new Map<string, Setup>()

function setupOf({ quorlID, day, flavour }: SetupPlace): Setup {
  const key = `${quorlID} ${day} ${flavour}`
  const existing = setups.get(key)
  if (existing) return existing
  // The configuration needs its own scope, since it outlives the component that requested it first.
  const scope = effectScope(true)
  const params = { quorlID, type: flavour }
  const body = { day: fixedDateText(dayToDate(day)), ...params }
  // The cache key has no date, so that the app still finds it offline tomorrow.
  const load = () => ajax('housekeeping/getSetupState.json').postc<SetupState>(body, params)
  const { data, failed, reload } = scope.run(() => useAsyncData(load))!
  const config = computed(() => data.value && createOperationsConfig(data.value))
  const setup = { config, failed, reload, screens: 0, end: () => scope.stop() }
  setups.set(key, setup)
  return setup
}

/** Reloads the configurations on the open pages, and removes the others. */
function refreshSetups() {
  for (const [key, { screens, reload, end }] of setups) {
    if (screens) void reload()
    else {
      setups.delete(key)
      end()
    }
  }
}
// Otherwise new labels would have no name on the open pages.
events.on('cacheUpdated', ({ data: { names } }) => {
  if (names.includes('settingGroups')) refreshSetups()
})
// The server translates the names of routines.
events.on('language_changed', refreshSetups)

/** Loads the configuration of a hotel for a component. `config` is undefined until then. */
export function useOperationsConfig(place: MaybeRefOrGetter<SetupPlace | undefined>) {
  const setup = computed(() => {
    const currentPlace = toValue(place)
    return currentPlace && setupOf(currentPlace)
  })
  watch(
    setup,
    (usedSetup, _previousSetup, onCleanup) => {
      if (!usedSetup) return
      usedSetup.screens++
      onCleanup(() => usedSetup.screens--)
    },
    // Synchronous, so that no configuration is removed just before another component uses it.
    { immediate: true, flush: 'sync' },
  )
  return {
    config: computed(() => setup.value?.config.value),
    /** The error, if the configuration couldn't be loaded. */
    failed: computed(() => setup.value?.failed.value),
    reload: async () => setup.value?.reload(),
  }
}
