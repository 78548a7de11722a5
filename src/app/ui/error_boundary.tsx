import { Component, type ReactNode } from 'react';
import { Button } from './button';
import { EmptyState } from './status';

interface ErrorBoundaryProps {
  /** Replaces content that failed to render. `retry` renders the content again. */
  fallback: (retry: () => void) => ReactNode;
  children: ReactNode;
}

/** Catches errors while rendering its children, so that the surrounding content stays. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError = () => ({ failed: true });

  override render() {
    const { fallback, children } = this.props;
    return this.state.failed ? fallback(() => this.setState({ failed: false })) : children;
  }
}

interface PageBoundaryProps {
  /** Leaves the page. Missing if there is nothing to go back to. */
  onBack?: () => void;
  children: ReactNode;
}

/**
 * For a whole page. Mostly its code couldn't be loaded, because the device is offline or the server
 * has a newer version.
 */
export function PageBoundary({ onBack, children }: PageBoundaryProps) {
  const action = (
    <>
      <Button variant="primary" onClick={() => location.reload()}>
        重新加载
      </Button>
      {onBack && <Button onClick={onBack}>返回</Button>}
    </>
  );
  const failure = (
    <EmptyState icon="warning" title="页面加载失败" text="请检查网络连接后重试" action={action} />
  );
  return <ErrorBoundary fallback={() => failure}>{children}</ErrorBoundary>;
}
