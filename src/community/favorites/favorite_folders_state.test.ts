import { afterEach, expect, test, vi } from 'vitest';
import { ApiException } from '../../app/net/api_response';
import { ToastService } from '../../app/ui/toast';
import { ContentService } from '../content/content_service';
import type { FavoriteFolder } from '../content/favorite_folder';
import { FavoriteFoldersState } from './favorite_folders_state';

afterEach(() => vi.restoreAllMocks());

test('reloads the folders of favorites after each change, also if one was deleted on another device', async () => {
  let folders = [{ id: '1', name: '默认' }] as FavoriteFolder[];
  vi.spyOn(ContentService, 'listFavoriteFolders').mockImplementation(async () => folders);
  const create = vi
    .spyOn(ContentService, 'createFavoriteFolder')
    .mockImplementation(async (name) => {
      folders = [...folders, { id: '2', name } as FavoriteFolder];
      return folders[1];
    });
  const state = new FavoriteFoldersState();
  await state.start();
  expect(await state.create(' 卦 ', ' ')).toBe(true);
  expect([create.mock.calls, state.folders.value]).toEqual([[['卦', undefined]], folders]);
  const error = vi.spyOn(ToastService, 'error');
  folders = folders.slice(0, 1);
  vi.spyOn(ContentService, 'deleteFavoriteFolder').mockRejectedValueOnce(
    new ApiException(404, '收藏夹不存在'),
  );
  expect(await state.remove(state.folders.value![1])).toBe(false);
  await expect.poll(() => state.folders.value).toEqual(folders);
  expect(error.mock.calls).toEqual([['收藏夹不存在']]);
  folders = [];
  vi.spyOn(ContentService, 'deleteFavoriteFolder').mockResolvedValue({});
  expect([await state.remove(state.folders.value![0]), state.folders.value]).toEqual([true, []]);
});
