/** Clicks through the application as a user does. Each action waits until the page is idle. */
export interface PageDriver {
  /**
   * Clicks a button that opens a page. Returns the milliseconds until that page is painted with its
   * content.
   */
  open(name: string): Promise<number>;
  /** Clicks a button that changes the page. Returns the milliseconds until that is painted. */
  click(name: string): Promise<number>;
  /** Leaves the current page, and discards unsaved changes. */
  back(): Promise<void>;
  /** Returns how many pages there are to go back to. */
  depth(): Promise<number>;
}

declare global {
  interface Window {
    pageDriver: PageDriver;
  }
}

/** Runs in the page. */
export function installPageDriver() {
  const TIMEOUT_MS = 10_000;
  const last = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)].at(-1);
  const topPage = () =>
    last('[role="dialog"][data-open]') ??
    last('section[tabindex]:not([inert], [data-closing])') ??
    last('[data-shell] > div > [data-shown]');

  const textOf = (element: Element) => element.textContent.replace(/\s+/g, ' ').trim();
  const nameOf = (button: HTMLElement) => button.ariaLabel || textOf(button);
  const nextPaint = () =>
    new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

  async function waitFor<T>(find: () => T | undefined | false, message: string): Promise<T> {
    const start = performance.now();
    while (performance.now() - start < TIMEOUT_MS) {
      const found = find();
      if (found) return found;
      await nextPaint();
    }
    throw new Error(`${message}; found: ${buttons().map(nameOf).join(', ').slice(0, 500)}`);
  }

  /** Waits until all transitions have ended and the browser is idle. */
  async function waitUntilIdle() {
    const isMoving = () =>
      document.getAnimations().some(({ effect }) => effect?.getTiming().iterations === 1);
    while (isMoving()) await new Promise((resolve) => setTimeout(resolve, 20));
    await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 1000 }));
  }

  function buttons(): HTMLElement[] {
    const top = topPage();
    // With the tabs of the sections.
    const scope = top?.matches('[data-shown]') ? last('[data-shell]') : top;
    const all = [...(scope?.querySelectorAll<HTMLElement>('button:enabled') ?? [])];
    return all.filter((button) => !button.closest('[inert]') && button.checkVisibility());
  }

  async function find(name: string): Promise<HTMLElement> {
    await waitUntilIdle();
    const findButton = () => {
      const candidates = buttons().filter((button) => nameOf(button).startsWith(name));
      return candidates.find((button) => nameOf(button) === name) ?? candidates[0];
    };
    return waitFor(findButton, `No button is named ${name}`);
  }

  window.pageDriver = {
    async click(name) {
      const button = await find(name);
      const start = performance.now();
      button.click();
      await nextPaint();
      return performance.now() - start;
    },
    async open(name) {
      const button = await find(name);
      const before = topPage();
      const start = performance.now();
      button.click();
      await waitFor(() => {
        const page = topPage();
        return page && page !== before && textOf(page) && !page.querySelector('[role="status"]');
      }, `${name} opens no page`);
      return performance.now() - start;
    },
    async back() {
      await waitUntilIdle();
      const before = topPage();
      history.back();
      const next = await waitFor(() => topPage() !== before && topPage(), 'The page did not close');
      const leave = [...next.querySelectorAll('button')].find(
        (button) => textOf(button) === '不保存',
      );
      leave?.click();
      if (leave) {
        await waitFor(
          () => ![before, next].includes(topPage()),
          'The page did not close without saving',
        );
      }
    },
    async depth() {
      await waitUntilIdle();
      return Number(history.state.step) - 1;
    },
  };
}
