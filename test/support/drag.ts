import type { CDPSession, Page, Protocol } from 'puppeteer-core';

/** A drag of files and folders from the desktop, by the browser's own means. */
export async function dragFiles(page: Page, files: string[]) {
  const line: CDPSession = await page.createCDPSession();
  const data: Protocol.Input.DragData = { items: [], files, dragOperationsMask: 1 };
  const send = async (type: Protocol.Input.DispatchDragEventRequest['type'], target: string): Promise<void> => {
    const { x, y } = await middleOf(page, target);
    await line.send('Input.dispatchDragEvent', { type, x, y, data });
  };
  return {
    async over(target: string): Promise<void> {
      await send('dragEnter', target);
      await send('dragOver', target);
    },
    drop: (target: string): Promise<void> => send('drop', target),
  };
}

const middleOf = (page: Page, selector: string): Promise<{ x: number; y: number }> =>
  page.$eval(selector, (element) => {
    element.scrollIntoView({ block: 'center' });
    const { left, top, width, height } = element.getBoundingClientRect();
    return { x: left + width / 2, y: top + height / 2 };
  });
