import { Button } from '../ui/button';
import { EmptyState } from '../ui/status';

interface StorageFailureProps {
  isFull: boolean;
  /** Starts the application without the data that can't be read. */
  onContinue: () => void;
}

/**
 * Replaces the application when the device's storage can't be read: an empty library would look
 * like a lost one.
 */
export const StorageFailure = ({ isFull, onContinue }: StorageFailureProps) => (
  <main style={{ display: 'grid', minHeight: '100dvh', placeContent: 'center' }}>
    <EmptyState
      icon="warning"
      title="暂时无法读取保存的内容"
      text={
        isFull
          ? '设备存储空间已满。命库、记录和笔记没有丢失，清理出空间后重试即可。'
          : '请关闭其他窗口，或重新启动浏览器后重试。重试之前请不要清除浏览器数据。'
      }
      action={
        <>
          <Button variant="primary" onClick={() => location.reload()}>
            重试
          </Button>
          <Button onClick={onContinue}>{isFull ? '不读取，直接打开' : '只打开能读取的内容'}</Button>
        </>
      }
    />
  </main>
);
