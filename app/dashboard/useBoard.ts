import { ajax } from '@/core/requests/ajax.ts'
import { useReading } from '@/core/requests/useReading.ts'
import { events } from '@/core/events.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { moved, type Place } from '@api/dashboard/places.ts'
import type { BoardOffer } from '@api/dashboard/offers.ts'
import type {
  ContainerModules,
  DashboardBoard,
  DashboardModule,
  DashboardModuleMove,
  DashboardModuleSettings,
  EditModuleAnswer,
  EditModuleRequest,
  SharedConfig,
} from '@api/dashboard/records.ts'
import { useQuasar } from 'quasar'
import { computed, inject, onScopeDispose, provide, ref, shallowRef, watch, type InjectionKey } from 'vue'
import { boardRights, grantedHere } from './boardHouse.ts'

export const boardType = 'mobileAppBoard'
/** From this width on the columns stand side by side, in pixels. The styles know it, too. */
const sideBySide = 900

interface ShownBoard {
  containerID: number
  columns: DashboardModule[][]
}

/** As she left it: whoever comes back finds her board at once. The device keeps nothing of it. */
let lastSeen: ShownBoard | undefined
events.on('logoutComplete', () => void (lastSeen = undefined))
/** The last of the changes that were made, with all before it. They go on when she leaves the screen. */
let changes: Promise<unknown> = Promise.resolve()

const sent = <Reply extends ContainerModules>(path: string, body: object) =>
  ajax(`dashboard/${path}`).change<Reply>(body)

const withConfig = ({ settings, ...module }: DashboardModule, config: SharedConfig) =>
  ({ ...module, settings: { ...settings, config: { ...settings.config, ...config } } }) as DashboardModule

/**
 * The board with all that one can do to it. A change shows at once and is sent after those before it; then the order of
 * the server shows, which another window may have changed, too.
 */
function openBoard() {
  const isArranging = ref(false)
  const rights = computed(boardRights)
  const $q = useQuasar()
  const isSideBySide = computed(() => $q.screen.width >= sideBySide)

  /** As the server has it. */
  let confirmed = lastSeen
  async function read(): Promise<ShownBoard> {
    const before = changes
    await before
    const { modules, containers } = await ajax('dashboard/getDashboard').post<DashboardBoard>({ boardType })
    const { ID = 0, settings } = containers[0] ?? {}
    const byID = new Map(modules.map(module => [Number(module.ID), module]))
    const columns = (settings?.columns ?? []).map(IDs => IDs.flatMap(one => byID.get(one) ?? []))
    // What was asked for before a change doesn't know of it. The answer to that one tells all.
    return before === changes ? (confirmed = { containerID: ID, columns }) : board.value!
  }
  const reading = useReading(read)
  const { data: board, reload } = reading
  board.value = lastSeen
  onScopeDispose(() => (lastSeen = board.value))
  events.on('resumeApp', () => void reload())
  // Whoever gets another right, or loses one, sees so at once.
  watch(grantedHere, (_, before) => before && void reload())
  watch(
    () => rights.value.edit,
    mayEdit => (isArranging.value &&= mayEdit),
  )

  /** What shows while somebody draws a module: until she lets go of it, nothing else changes its place. */
  const held = shallowRef<DashboardModule[][]>()
  const columns = computed(() => held.value ?? board.value?.columns ?? [])
  const show = (next: DashboardModule[][]) => void (board.value = { ...board.value!, columns: next })
  const showModule = (moduleID: number, change: (module: DashboardModule) => DashboardModule) =>
    show(columns.value.map(modules => modules.map(one => (one.ID === moduleID ? change(one) : one))))

  function change<Reply extends ContainerModules>(send: () => Promise<Reply>): Promise<Reply | undefined> {
    const showConfirmed = () => changing === changes && (board.value = confirmed)
    const changing = changes.then(async () => {
      try {
        const answer = await send()
        confirmed = { ...board.value!, columns: answer.colums }
        showConfirmed()
        return answer
      } catch (failure) {
        showConfirmed()
        void reload()
        void errorHandler.errorMessage(failure)
        return undefined
      }
    })
    changes = changing
    return changing
  }

  function move(moduleID: number, place: Place) {
    const next = moved(columns.value, moduleID, place)
    if (!next) return
    const column = columns.value.findIndex(modules => modules.some(({ ID }) => ID === moduleID))
    const { containerID } = board.value!
    const body: DashboardModuleMove = {
      movedModule: moduleID,
      fromContainer: containerID,
      fromColumn: column,
      fromPosition: columns.value[column]!.findIndex(({ ID }) => ID === moduleID),
      toContainer: containerID,
      toColumn: place.column,
      toPosition: place.position,
    }
    show(next)
    void change(() => sent('moveModule', body))
  }

  return {
    reading,
    reload,
    columns,
    rights,
    isArranging,
    isSideBySide,
    hold: () => void (held.value = columns.value),
    release: () => void (held.value = undefined),
    move,
    /** Gives the number of the new module. */
    async add({ settings, column }: BoardOffer): Promise<number | undefined> {
      const body: EditModuleRequest = { title: '', settings, insertColumnIndex: column, module: boardType }
      const answer = await change(() => sent<EditModuleAnswer>('editModule', body))
      return answer?.userSetting.ID
    },
    remove(moduleID: number) {
      show(columns.value.map(modules => modules.filter(({ ID }) => ID !== moduleID)))
      void change(() => sent('deleteModule', { moduleID }))
    },
    choose(moduleID: number, settings: DashboardModuleSettings) {
      showModule(moduleID, module => ({ ...module, settings }))
      void change(() => sent('editModule', { title: '', settings, moduleID } satisfies EditModuleRequest))
    },
    setHeight(moduleID: number, height: number) {
      showModule(moduleID, module => withConfig(module, { height }))
      void change(() => sent('editModuleHeight', { moduleID, height }))
    },
    setAutoHeight(moduleID: number, autoHeight: boolean) {
      showModule(moduleID, module => withConfig(module, { autoHeight }))
      void change(() => sent('toggleAutoHeight', { moduleID, autoHeight }))
    },
  }
}

export type Board = ReturnType<typeof openBoard>

const ownBoard: InjectionKey<Board> = Symbol('own board')

/** For the screen of a board; what stands on it finds it by `useBoard`. */
export function provideBoard(): Board {
  const board = openBoard()
  provide(ownBoard, board)
  return board
}

export const useBoard = () => inject(ownBoard)!
