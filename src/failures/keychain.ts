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
      // At the first login of a new account, GNOME's keyring opens to no program and asks nothing. From the next one on, it works.
      en: 'Enter your login password when you are asked for it. If nobody asks, restart your computer. If that doesn’t help, install “gnome-keyring” or, on KDE, turn on KDE Wallet, then restart once more. If KDE offers two kinds of wallet, choose the classic one.',
      ko: '암호를 물어보면 컴퓨터 로그인 암호를 입력해 주세요. 아무것도 물어보지 않으면 컴퓨터를 다시 시작해 주세요. 그래도 안 되면 ‘gnome-keyring’을 설치하거나 KDE에서는 KDE 지갑을 켠 뒤 한 번 더 다시 시작해 주세요. KDE에서 지갑 종류를 물어보면 고전(Blowfish) 방식을 선택해 주세요.',
    };
