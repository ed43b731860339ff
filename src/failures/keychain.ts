import { isMac } from '#messages/system';

/** What the system calls it. */
export const keychain = isMac ? { en: 'Mac keychain', ko: 'Mac 키체인' } : { en: 'keyring', ko: '키 모음' };

/** What the student does when the system asks. */
export const keychainQuestion = isMac
  ? {
      // The program that asks is Node: a signature other than that of its last start is a stranger.
      en: 'macOS asks for it in the name of “node”, and again after each update of Node: choose Always Allow.',
      ko: 'macOS가 ‘node’라는 이름으로 접근 권한을 물어보고, Node를 업데이트하면 다시 물어봐요. ‘항상 허용’을 선택해 주세요.',
    }
  : {
      en: 'Enter your login password when you are asked for it. If nobody asks, install “gnome-keyring” and log in to your computer again.',
      ko: '암호를 물어보면 컴퓨터 로그인 암호를 입력해 주세요. 물어보지 않으면 ‘gnome-keyring’을 설치하고 컴퓨터에 다시 로그인해 주세요.',
    };
