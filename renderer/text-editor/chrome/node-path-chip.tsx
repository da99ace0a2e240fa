import { Tip, useT } from '../../ui'
import { StatusBarButton } from '../../workspace'
import { copyPath, useCodePathStore } from '../page/code-path-store'

// Where the caret stands in JSON or XML. A press copies it.
export function NodePathChip({ itemId }: { itemId: string }) {
  const t = useT()
  const path = useCodePathStore(({ byItem }) => byItem.get(itemId))
  if (!path) return null
  const { display, copy } = path
  return (
    <Tip
      content={
        <span className="break-all">
          {display}
          <br />
          {t('editorStatusBar.copyPathLabel')} {copy}
        </span>
      }
    >
      <StatusBarButton
        className="block max-w-[40%] shrink font-code"
        onClick={() => void copyPath(copy)}
      >
        {/* The innermost names stay in view. */}
        <span dir="rtl" className="block truncate">
          <bdi dir="ltr">{display}</bdi>
        </span>
      </StatusBarButton>
    </Tip>
  )
}
