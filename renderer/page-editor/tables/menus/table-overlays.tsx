/*
 * Opens what a press inside a table asks for: the menu that chooses a column's total, or the
 * filter of a column. The session is given a setter to call with a request, one request is held at
 * a time, and closing sets it back to null. Both overlays look up the table by the position in the
 * request and pass that position on to the command.
 */
import { useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { parseTableAggs, TABLE_AGG_ORDER } from '../../../../shared/editor/column-totals'
import { focusedText, PointMenu, SectionLabel, useT } from '../../../ui'
import { goBackTo } from '../../core/own-carets'
import type { EditorSession } from '../../editor/editor-session'
import { execSetColumnAgg, execSetColumnFilter } from '../commands/feature-commands'
import { collectColumnValues } from '../contents/filters'
import { featuresOf } from '../contents/table-attrs'
import { tableInfoAtPos } from '../contents/table-place'
import { NoteTableFilterPopover } from './filter-popover'
import { MenuCheck, TableMenuItem } from './menu-parts'
import type { TableRequest } from './table-requests'

const MENU_LAYERS = [90, 91] as const

// What the header and the totals of a table open.
export function TableOverlays({ session }: { session: EditorSession }) {
  const [request, setRequest] = useState<TableRequest | null>(null)
  // A layout effect runs before the browser paints, so the receiver is in place by the time
  // anybody can press on what is shown.
  useLayoutEffect(() => {
    session.onTableRequest = setRequest
  }, [session])
  if (!request) return null
  const close = () => setRequest(null)
  // ColumnFilter reads its values only when it mounts. Its key makes a new one for another table
  // or column; otherwise going from column 1 to column 2 would still list the values of column 1.
  return request.kind === 'summary' ? (
    <SummaryMenu session={session} request={request} onClose={close} />
  ) : (
    <ColumnFilter
      key={`${request.tablePos} ${request.column}`}
      session={session}
      request={request}
      onClose={close}
    />
  )
}

interface OverlayProps<Kind extends TableRequest['kind']> {
  session: EditorSession
  request: Extract<TableRequest, { kind: Kind }>
  onClose(): void
}

function SummaryMenu({ session: { view }, request, onClose }: OverlayProps<'summary'>) {
  const t = useT()
  const { tablePos, column } = request
  const place = tableInfoAtPos(view.state.doc, tablePos)
  // Undefined when the table isn't found or nothing is kept for the column; the row for 'none' is
  // ticked then.
  const current = place ? parseTableAggs(featuresOf(place.table).aggs)[column] : undefined
  return createPortal(
    <PointMenu anchor={request} layers={MENU_LAYERS} className="min-w-[200px]" onClose={onClose}>
      <SectionLabel density="menu" className="px-2">
        {t('tableMenu.columnSummary')}
      </SectionLabel>
      {TABLE_AGG_ORDER.map(kind => {
        const label = t(`tableAgg.${kind}`)
        return (
          <TableMenuItem
            key={kind}
            label={kind === 'none' ? label : `${t(`tableAgg.${kind}.prefix`)} ${label}`}
            onClick={() => {
              execSetColumnAgg(view, column, kind, tablePos)
              onClose()
            }}
          >
            <MenuCheck isOn={kind === (current ?? 'none')} />
          </TableMenuItem>
        )
      })}
    </PointMenu>,
    document.body,
  )
}

function ColumnFilter({ session: { view }, request, onClose }: OverlayProps<'filter'>) {
  const { tablePos, column, current, anchor } = request
  // Read once, on the first render, before the popover can take the focus; closing hands it to
  // goBackTo.
  const [before] = useState(focusedText)
  const [values] = useState(() => {
    const place = tableInfoAtPos(view.state.doc, tablePos)
    return place ? collectColumnValues(place.table, column) : []
  })
  return (
    <NoteTableFilterPopover
      anchor={anchor}
      current={current}
      values={values}
      onApply={needle => execSetColumnFilter(view, column, needle, tablePos)}
      onClose={() => {
        onClose()
        goBackTo(before, view)
      }}
    />
  )
}
